import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import type { MarketName } from '#shared/market/MarketType'
import { useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useTranslatedContent } from '../../shell/models/translatedContent.ts'
import { kSettings } from '../../shell/models/useSettingsState.ts'
import { useMarkdown } from '../text/useMarkdown.ts'

/** Long description of a project in the user's language, as HTML. Empty when this build has no translation service. */
export function useTranslatedDescription(market: MarketName, id: () => string) {
  const { locale } = useI18n()
  const { render } = useMarkdown()
  const { state } = injection(kSettings)
  // Descriptions are written in English already, so do not request a translation into English.
  const { service, getContent } = useTranslatedContent(() => (state.value?.locales ?? []).map((each) => each.locale).filter((each) => each !== 'en'))
  const { data } = useCachedFetch({
    key: () => service.value && `/${market}/${id()}/translation/${locale.value}`,
    fetcher: () => getContent(market, id()),
  })
  return computed(() => (market === 'modrinth' ? render(data.value ?? '') : (data.value ?? '')))
}
