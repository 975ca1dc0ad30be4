import { useEventListener, useKeyModifier, useLocalStorage } from '@vueuse/core'
import { computed, inject, toValue, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { useI18n } from 'vue-i18n'
import { readText } from '#shared/network/readJson'
import { injection } from './injection.ts'
import { kEnvironment } from './useEnvironment.ts'

type LocalizedContentSwitch = ReturnType<typeof createLocalizedContentSwitch>
export const kLocalizedContent: InjectionKey<LocalizedContentSwitch> = Symbol('localizedContent')

/** Whether the descriptions of mods and packs are shown in the user's language. Holding Alt shows the other one. */
export const useLocalizedContentSwitch = () => inject(kLocalizedContent, createLocalizedContentSwitch, true)

function createLocalizedContentSwitch() {
  const isEnabledState = useLocalStorage('displayLocalizedCommunityContent', true, { writeDefaults: false })
  const isAltDown = useKeyModifier('Alt', { initial: false })
  // Who goes to another window with Alt and Tab lets go of the key there.
  useEventListener('blur', () => void (isAltDown.value = false))
  return { isEnabledState, isEnabled: computed(() => isEnabledState.value !== isAltDown.value) }
}

/** @param languages those in which there are translations */
export function useTranslatedContent(languages: MaybeRefOrGetter<string[]> = []) {
  const { locale } = useI18n()
  const environment = injection(kEnvironment)
  /** Nobody is asked where there is none. */
  const service = computed(() => (toValue(languages).includes(locale.value) && environment.value?.services.translation) || '')

  /** The translated description of a project, or nothing when there is none. */
  async function getContent(type: 'curseforge' | 'modrinth', id: string | number): Promise<string> {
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
