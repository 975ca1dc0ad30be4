import { useLocaleError } from '../shell/notifications/useLocaleError.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'

/** Follows what the user asked for, and tells them when it fails: what it was about, and why. */
export function useFailureNotice() {
  const { notify } = useNotifier()
  const describe = useLocaleError()

  /** @param name of the file, or whatever the action is done to */
  return async function watchAction(name: string, action: Promise<unknown>) {
    try {
      await action
    } catch (error) {
      notify({ level: 'error', title: name, body: describe(error) })
    }
  }
}
