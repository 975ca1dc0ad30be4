import { ExplainedFailure } from '../shell/notifications/ExplainedFailure.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'

/** Follows what the user asked for, and tells them when it fails: what it was about, and why. */
export function useFailureNotice() {
  const { notify } = useNotifier()

  /** @param name of the file, or whatever the action is done to */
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
