import { useKeyModifier, useLocalStorage } from '@vueuse/core'
import { computed, inject, type InjectionKey } from 'vue'
import { useI18n } from 'vue-i18n'
import { TRANSLATION_API } from '#shared/network/services'

type LocalizedContentSwitch = ReturnType<typeof createLocalizedContentSwitch>
export const kLocalizedContent: InjectionKey<LocalizedContentSwitch> = Symbol('localizedContent')

/** Whether the descriptions of mods and packs are shown in the user's language. Holding Alt shows the other one. */
export const useLocalizedContentSwitch = () => inject(kLocalizedContent, createLocalizedContentSwitch, true)

function createLocalizedContentSwitch() {
  const isEnabledState = useLocalStorage('displayLocalizedCommunityContent', true, { writeDefaults: false })
  const isAltDown = useKeyModifier('Alt', { initial: false })
  return { isEnabledState, isEnabled: computed(() => isEnabledState.value !== isAltDown.value) }
}

/** @param languages those in which there are translations */
export function useTranslatedContent(languages: string[] = []) {
  const { locale } = useI18n()

  /** The translated description of a project, or nothing when there is none. */
  async function getContent(type: 'curseforge' | 'modrinth', id: string | number): Promise<string> {
    if (!TRANSLATION_API || !languages.includes(locale.value)) return ''
    const query = new URLSearchParams({ type, id: String(id) })
    const response = await fetch(`${TRANSLATION_API}/v1/translation?${query}`, {
      headers: { 'Accept-Language': locale.value },
      cache: 'force-cache',
    })
    if (!response.ok) throw new Error(`Fail to get translation for ${type} ${id}`)
    return response.text()
  }
  return { getContent }
}
