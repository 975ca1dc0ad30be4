import useSWRV from 'swrv'
import type { InjectionKey } from 'vue'
import { UserServiceKey } from '#shared/services/keys'
import { useService } from '../services/useService.ts'

type SupportedAuthorityMetadata = ReturnType<typeof useSupportedAuthorityMetadata>
export const kSupportedAuthorityMetadata: InjectionKey<SupportedAuthorityMetadata> = Symbol('kSupportedAuthorityMetadata')

/** Whom players can sign in with. `mutate` asks again, such as after a server was removed. */
export function useSupportedAuthorityMetadata() {
  const { getSupportedAuthorityMetadata, on } = useService(UserServiceKey)
  const authorities = useSWRV('supportedAuthority', () => getSupportedAuthorityMetadata(), { dedupingInterval: 0 })
  // Also by a link that was dropped on the launcher.
  on('auth-profile-added', () => void authorities.mutate())
  return authorities
}
