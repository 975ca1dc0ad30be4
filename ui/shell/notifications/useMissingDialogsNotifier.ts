import { useI18n } from 'vue-i18n'
import { useErrorHandler } from './useExceptionHandlers.ts'
import type { Notification } from './useNotifier.ts'

/** Tells the user why no file dialog opens: on Linux, it needs a separate program, which some systems lack. */
export function useMissingDialogsNotifier(notify: (notification: Notification) => void) {
  const { t } = useI18n()
  useErrorHandler(({ name }) => {
    if (name !== 'MissingDialogsError') return false
    notify({ level: 'error', title: t('missingDialogs.title'), body: t('missingDialogs.advice') })
    return true
  })
}
