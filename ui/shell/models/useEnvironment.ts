import { shallowRef, type InjectionKey, type ShallowRef } from 'vue'
import type { Environment } from '#shared/services/BaseService'
import { BaseServiceKey } from '#shared/services/keys'
import { useService } from '../services/useService.ts'

export const kEnvironment: InjectionKey<Readonly<ShallowRef<Environment | undefined>>> = Symbol('Environment')

/** The machine and the installation of the launcher. Empty until the main process has answered. */
export function useEnvironment() {
  const environment = shallowRef<Environment>()
  const { getEnvironment } = useService(BaseServiceKey)
  void getEnvironment().then((answer) => (environment.value = answer))
  return environment
}
