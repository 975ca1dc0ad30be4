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
  // A link that is dropped on the launcher can add a service, too.
  on('auth-profile-added', () => void authorities.mutate())
  return authorities
}
