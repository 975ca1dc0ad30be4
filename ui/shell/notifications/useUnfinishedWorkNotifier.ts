import { watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { injection } from '../models/injection.ts'
import { kSettings } from '../models/useSettingsState.ts'
import { useTaskName } from '../tasks/useTaskName.ts'
import type { Notification } from './useNotifier.ts'

/** Notifies the user of copies and moves that were interrupted when the launcher was killed. */
export function useUnfinishedWorkNotifier(notify: (notification: Notification) => void) {
  const { t } = useI18n()
  const { state } = injection(kSettings)
  const getName = useTaskName()
  watch(
    () => state.value?.unfinishedWork ?? [],
    (works) => {
      if (works.length === 0) return
      const names = works.map(({ path, param }) => getName(path, param))
      notify({ level: 'warning', isLasting: true, isOutdated: () => false, title: t('unfinishedWork'), body: names.join('\n') })
    },
    { immediate: true },
  )
}
