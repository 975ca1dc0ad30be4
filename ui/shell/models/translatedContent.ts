import { useEventListener, useKeyModifier, useLocalStorage } from '@vueuse/core'
import { computed, inject, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { useI18n } from 'vue-i18n'
import type { MarketName } from '#shared/market/MarketType'
import { readText } from '#shared/network/readJson'
import { injection } from './injection.ts'
import { kEnvironment } from './useEnvironment.ts'

type LocalizedContentSwitch = ReturnType<typeof createLocalizedContentSwitch>
export const kLocalizedContent: InjectionKey<LocalizedContentSwitch> = Symbol('localizedContent')

/** Whether the descriptions of mods and packs are shown in the user's language. Holding Alt inverts the setting. */
export const useLocalizedContentSwitch = () => inject(kLocalizedContent, createLocalizedContentSwitch, true)

function createLocalizedContentSwitch() {
  const isEnabledState = useLocalStorage('displayLocalizedCommunityContent', true, { writeDefaults: false })
  const isAltDown = useKeyModifier('Alt', { initial: false })
  // After Alt+Tab, another window receives the "keyup" of Alt, so reset the key here.
  useEventListener('blur', () => void (isAltDown.value = false))
  return { isEnabledState, isEnabled: computed(() => isEnabledState.value !== isAltDown.value) }
}

/**
 * Fetches translated descriptions of projects.
 * @param languages languages for which there are translations
 */
export function useTranslatedContent(languages: MaybeRefOrGetter<string[]> = []) {
  const { locale } = useI18n()
  const environment = injection(kEnvironment)
  /** URL of the translation service. Empty if there are no translations in the user's language. */
  const service = computed(() => (toValue(languages).includes(locale.value) && environment.value?.services.translation) || '')

  /** Returns the translated description of a project, or an empty string if there is no translation service. */
  async function getContent(type: MarketName, id: string | number): Promise<string> {
    if (!service.value) return ''
    const query = new URLSearchParams({ type, id: String(id) })
    const response = await fetch(`${service.value}/v1/translation?${query}`, {
      headers: { 'Accept-Language': locale.value },
      cache: 'force-cache',
    })
    return readText(response, service.value)
  }
  return { service, getContent }
}
