import useSWRV from 'swrv'
import type { InjectionKey } from 'vue'
import { UserServiceKey } from '#shared/services/keys'
import { useService } from '../services/useService.ts'

export type SupportedAuthorityMetadata = ReturnType<typeof useSupportedAuthorityMetadata>
export const kSupportedAuthorityMetadata: InjectionKey<SupportedAuthorityMetadata> = Symbol('kSupportedAuthorityMetadata')

/** Whom players can sign in with. `mutate` asks again, such as after a server was added. */
export function useSupportedAuthorityMetadata() {
  const { getSupportedAuthorityMetadata } = useService(UserServiceKey)
  return useSWRV('supportedAuthority', () => getSupportedAuthorityMetadata())
}
