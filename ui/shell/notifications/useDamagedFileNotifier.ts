import { watchDebounced } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { injection } from '../models/injection.ts'
import { kSettings } from '../models/useSettingsState.ts'
import type { Notification } from './useNotifier.ts'

/** Tells the user of stored files that could not be read. One failing disk can damage many, and they are told together. */
export function useDamagedFileNotifier(notify: (notification: Notification) => void) {
  const { t } = useI18n()
  const { state } = injection(kSettings)
  let told = 0
  watchDebounced(
    () => state.value?.damagedFiles ?? [],
    (files) => {
      const copies = files.slice(told)
      told = files.length
      if (copies.length) notify({ level: 'warning', isLasting: true, title: t('damagedFiles', copies.length), body: copies.join('\n') })
    },
    { debounce: 1000, immediate: true },
  )
}
