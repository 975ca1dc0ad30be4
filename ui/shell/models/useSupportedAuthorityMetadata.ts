import useSWRV from 'swrv'
import type { InjectionKey } from 'vue'
import { UserServiceKey } from '#shared/services/keys'
import { useService } from '../services/useService.ts'

type SupportedAuthorityMetadata = ReturnType<typeof useSupportedAuthorityMetadata>
export const kSupportedAuthorityMetadata: InjectionKey<SupportedAuthorityMetadata> = Symbol('kSupportedAuthorityMetadata')

/** Services that users can sign in with. `mutate` loads them again, such as after a server has been removed. */
export function useSupportedAuthorityMetadata() {
  const { getSupportedAuthorityMetadata, on } = useService(UserServiceKey)
  const authorities = useSWRV('supportedAuthority', () => getSupportedAuthorityMetadata(), { dedupingInterval: 0 })
  // Load the services again when one was added, such as by a link that was dropped on the launcher.
  on('auth-profile-added', () => void authorities.mutate())
  return authorities
}
