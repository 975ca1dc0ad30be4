import { until } from '@vueuse/core'
import { injection } from '../models/injection.ts'
import type { DialogName } from './DialogParameters.ts'
import { useDialog } from './useDialog.ts'
import { kShowingDialog } from './useShowingDialogState.ts'

/**
 * Shows a dialog that nobody has asked for. It would take the place of one that the user has opened meanwhile, with all that is
 * written in it: so it waits until that has gone.
 * @param formers hold nothing of the user's, and give way at once
 */
export function useDialogInTurn(name: DialogName, ...formers: DialogName[]) {
  const { current } = injection(kShowingDialog)
  const { show } = useDialog(name)
  const isFree = () => ['', name, ...formers].includes(current.value.dialog)
  /** @param isWanted is asked when its turn has come */
  return async (isWanted = () => true) => {
    // Others wait for the same moment, and one of them may have been faster.
    do await until(isFree).toBe(true)
    while (!isFree())
    if (isWanted()) show()
  }
}
