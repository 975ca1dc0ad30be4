import { useLocaleError } from '../shell/notifications/useLocaleError.ts'
import { useNotifier } from '../shell/notifications/useNotifier.ts'

/** Tells the user when an action fails, and why. */
export function useFailureNotice() {
  const { notify } = useNotifier()
  const describe = useLocaleError()
  return (title: string, action: Promise<unknown>) =>
    void action.catch((error) => notify({ level: 'error', title, body: describe(error) }))
}
