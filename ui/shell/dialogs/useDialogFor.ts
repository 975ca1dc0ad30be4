import { nextTick } from 'vue'
import type { DialogName } from './DialogParameters.ts'
import { useDialog } from './useDialog.ts'
import type { ShowingDialogState } from './useShowingDialogState.ts'

/** Returns a function that shows a dialog. If the dialog is already open with another parameter, it is closed and opened again. */
export function useDialogFor<Name extends DialogName>(name: Name, window?: ShowingDialogState) {
  const { isShown, parameter, show, hide } = useDialog(name, undefined, undefined, window)
  return async (...wanted: Parameters<typeof show>) => {
    if (isShown.value && JSON.stringify(parameter.value) !== JSON.stringify(wanted[0])) {
      hide()
      await nextTick()
    }
    show(...wanted)
  }
}
