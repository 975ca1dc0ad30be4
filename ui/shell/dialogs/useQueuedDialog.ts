import { until } from '@vueuse/core'
import { injection } from '../models/injection.ts'
import type { DialogName } from './DialogParameters.ts'
import { useDialog } from './useDialog.ts'
import { kShowingDialog } from './useShowingDialogState.ts'

/**
 * Shows a dialog that the user has not asked for. Waits until the user has closed the current dialog, as replacing it would discard their
 * input.
 * @param formers dialogs without input of the user, which are replaced at once
 */
export function useQueuedDialog(name: DialogName, ...formers: DialogName[]) {
  const { current } = injection(kShowingDialog)
  const { show } = useDialog(name)
  const isFree = () => ['', name, ...formers].includes(current.value.dialog)
  /** @param isWanted called just before the dialog would be shown; if it returns false, the dialog is not shown */
  return async (isWanted = () => true) => {
    // Check again after waiting, as another waiting dialog may have been shown first.
    do await until(isFree).toBe(true)
    while (!isFree())
    if (isWanted()) show()
  }
}
