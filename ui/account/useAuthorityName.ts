/*
 * Gives the name to show for an authority: a translated one for the three built-in kinds, else
 * what is known of the server.
 */
import { useI18n } from 'vue-i18n'
import { AUTHORITY_DEV, AUTHORITY_MICROSOFT, AUTHORITY_MOJANG } from '#shared/accounts/authorities'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { injection } from '../shell/models/injection.ts'
import { kSupportedAuthorityMetadata } from '../shell/models/useSupportedAuthorityMetadata.ts'

export function useAuthorityName() {
  const { t } = useI18n()
  const { data: authorities } = injection(kSupportedAuthorityMetadata)

  return (authority: string): string => {
    if (authority === AUTHORITY_MICROSOFT) return t('userServices.microsoft.name')
    if (authority === AUTHORITY_MOJANG) return t('userServices.mojang.name')
    if (authority === AUTHORITY_DEV) return t('userServices.offline.name')
    const server = authorities.value?.find((each) => each.authority === authority)
    return server?.authlibInjector?.meta.serverName || tryParseUrl(authority)?.host || authority
  }
}
