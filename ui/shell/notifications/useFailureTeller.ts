import { isCancelled } from '#shared/exceptions/Exception'
import { useLocaleError } from './useLocaleError.ts'
import { type Notification, useNotifier } from './useNotifier.ts'

/** Tells the user what has failed, and why. What they have cancelled themselves is no failure. */
export function useFailureTeller() {
  const { notify } = useNotifier()
  const describe = useLocaleError()
  return (title: string, error: unknown, more: Partial<Notification> = {}) => {
    if (!isCancelled(error)) notify({ level: 'error', title, body: describe(error), ...more })
  }
}
