import type { DialogName } from '../shell/dialogs/DialogParameters.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'

/** Shows a dialog that belongs to the main window, which may be closed or hidden. */
export function useMainWindowDialog<Name extends DialogName>(name: Name) {
  const { show } = useDialog(name)
  return (...parameter: Parameters<typeof show>) => {
    show(...parameter)
    void window.windowController.openMainWindow()
  }
}
