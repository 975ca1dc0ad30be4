import type { InjectionKey } from 'vue'
import type { DialogName } from '../shell/dialogs/DialogParameters.ts'
import { useDialogFor } from '../shell/dialogs/useDialogFor.ts'
import type { ShowingDialogState } from '../shell/dialogs/useShowingDialogState.ts'
import { injection } from '../shell/models/injection.ts'

export const kMainWindowDialog: InjectionKey<ShowingDialogState> = Symbol('MainWindowDialog')

/** Returns a function for the multiplayer window that opens a dialog in the main window, which may be closed or hidden. */
export function useMainWindowDialog<Name extends DialogName>(name: Name) {
  const show = useDialogFor(name, injection(kMainWindowDialog))
  return (...parameter: Parameters<typeof show>) => {
    void show(...parameter)
    void window.windowController.openMainWindow()
  }
}
