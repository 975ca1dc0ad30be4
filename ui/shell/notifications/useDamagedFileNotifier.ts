import { watchDebounced } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { injection } from '../models/injection.ts'
import { kSettings } from '../models/useSettingsState.ts'
import type { Notification } from './useNotifier.ts'

/** Notifies the user of damaged files and unreadable instances. A failing disk can cause many at once, which share one notification. */
export function useDamagedFileNotifier(notify: (notification: Notification) => void) {
  const { t } = useI18n()
  const { state } = injection(kSettings)
  for (const kind of ['damagedFiles', 'unreadableGames'] as const) {
    let told = 0
    watchDebounced(
      () => state.value?.[kind] ?? [],
      (paths) => {
        const news = paths.slice(told)
        told = paths.length
        if (news.length) notify({ level: 'warning', isLasting: true, title: t(kind, news.length), body: news.join('\n') })
      },
      { debounce: 1000, immediate: true },
    )
  }
}
