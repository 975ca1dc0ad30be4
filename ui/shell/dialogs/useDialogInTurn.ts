import { until } from '@vueuse/core'
import { injection } from '../models/injection.ts'
import type { DialogName } from './DialogParameters.ts'
import { useDialog } from './useDialog.ts'
import { kShowingDialog } from './useShowingDialogState.ts'

/**
 * Shows a dialog that nobody has asked for. It would take the place of one that the user has opened meanwhile, with all that is
 * written in it: so it waits until that has gone.
 * @param former holds nothing of the user's, and gives way at once
 */
export function useDialogInTurn(name: DialogName, former?: DialogName) {
  const { current } = injection(kShowingDialog)
  const { show } = useDialog(name)
  /** @param isWanted is asked when its turn has come */
  return async (isWanted = () => true) => {
    await until(() => ['', name, former].includes(current.value.dialog)).toBe(true)
    if (isWanted()) show()
  }
}
