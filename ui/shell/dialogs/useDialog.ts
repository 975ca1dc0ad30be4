import { tryOnBeforeMount } from '@vueuse/core'
import { computed, watch } from 'vue'
import { injection } from '../models/injection.ts'
import type { DialogName, DialogParameters } from './DialogParameters.ts'
import { kShowingDialog, type ShowingDialogState } from './useShowingDialogState.ts'

/**
 * Shows and hides a dialog by its name. The dialog's own component uses this, too.
 * @param onShow called with the dialog's parameter whenever the dialog appears
 * @param onHide called whenever the dialog disappears, also when another dialog replaces it
 * @param window dialogs of the window that shows this one, if it is not the page's own window
 */
export function useDialog<Name extends DialogName>(
  name: Name,
  onShow?: (parameter: DialogParameters[Name]) => void,
  onHide?: () => void,
  window: ShowingDialogState = injection(kShowingDialog),
) {
  type Parameter = DialogParameters[Name]
  const { current, change } = window

  const isShown = computed({
    get: () => current.value.dialog === name,
    set: (shown) => (shown ? change({ dialog: name }) : hide()),
  })
  const parameter = computed(() => (isShown.value ? (current.value.parameter as Parameter) : undefined))

  /** Shows the dialog. Does nothing if it is already shown, so that the user's input in it is kept. */
  function show(...[parameter]: undefined extends Parameter ? [parameter?: Parameter] : [parameter: Parameter]) {
    if (!isShown.value) change({ dialog: name, parameter })
  }
  /** Hides the dialog. Does nothing if another one is shown. */
  function hide() {
    if (isShown.value) change({ dialog: '' })
  }

  if (onShow || onHide) {
    watch(isShown, (shown) => (shown ? onShow?.(parameter.value as Parameter) : onHide?.()))
    // Call `onShow` for a dialog that is mounted because it is shown, which the watcher misses. This runs before the first frame is drawn.
    tryOnBeforeMount(() => isShown.value && onShow?.(parameter.value as Parameter))
  }

  return { isShown, parameter, show, hide }
}
