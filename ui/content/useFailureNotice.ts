import { ExplainedFailure } from '../shell/notifications/ExplainedFailure.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'

export function useFailureNotice() {
  const { notify } = useNotifier()

  /**
   * Notifies the user if the action fails.
   * @param name title of the notification, such as the name of the file
   */
  return async function watchAction(name: string, action: Promise<unknown>) {
    try {
      await action
    } catch (error) {
      const page = error instanceof ExplainedFailure ? error.page : undefined
      const operations = page ? [{ text: new URL(page).hostname, icon: 'open_in_new', handler: () => window.open(page, 'browser') }] : []
      notify({ level: 'error', title: name, error, operations })
    }
  }
}
