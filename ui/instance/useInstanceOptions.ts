import type { InjectionKey, Ref } from 'vue'
import { InstanceOptionsServiceKey } from '#shared/services/keys'
import { GameOptionsState } from '#shared/state/GameOptionsState'
import { useService } from '../shell/services/useService.ts'
import { useSharedState } from '../shell/services/useSharedState.ts'

export type InstanceOptions = ReturnType<typeof useInstanceOptions>
export const kInstanceOptions: InjectionKey<InstanceOptions> = Symbol('InstanceOptions')

/** Reads those options of the selected instance that the game itself stores, such as its resource packs. */
export function useInstanceOptions(path: Ref<string>) {
  const { watch } = useService(InstanceOptionsServiceKey)
  const { state, isValidating, error } = useSharedState(async () => (path.value ? watch(path.value) : undefined), GameOptionsState)
  return { gameOptions: state, isValidating, error }
}
