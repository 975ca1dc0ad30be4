import { useFailureTeller } from '../shell/notifications/useFailureTeller.ts'

/** Tells the user when an action fails, and why. */
export function useFailureNotice() {
  const tell = useFailureTeller()
  return (title: string, action: Promise<unknown>) => void action.catch((error) => tell(title, error))
}
