import type { DialogName } from '../shell/dialogs/DialogParameters.ts'
import { useDialogFor } from '../shell/dialogs/useDialogFor.ts'

/** Shows a dialog that belongs to the main window, which may be closed or hidden. */
export function useMainWindowDialog<Name extends DialogName>(name: Name) {
  const show = useDialogFor(name)
  return (...parameter: Parameters<typeof show>) => {
    void show(...parameter)
    void window.windowController.openMainWindow()
  }
}
