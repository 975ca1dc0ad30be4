import { tryOnBeforeMount } from '@vueuse/core'
import { computed, watch } from 'vue'
import { injection } from '../models/injection.ts'
import type { DialogName, DialogParameters } from './DialogParameters.ts'
import { kShowingDialog, type ShowingDialogState } from './useShowingDialogState.ts'

/**
 * Shows and hides a dialog by its name, from anywhere. The dialog itself calls this too, to know when it is shown.
 *
 * @param onShow is called with the dialog's parameter whenever the dialog appears
 * @param onHide is called whenever the dialog disappears, also because another one took its place
 * @param window has the dialog, when it is another one than that of the page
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

  /** Does nothing while the dialog is shown: what the user sees in it stays. */
  function show(...[parameter]: undefined extends Parameter ? [parameter?: Parameter] : [parameter: Parameter]) {
    if (!isShown.value) change({ dialog: name, parameter })
  }
  /** Leaves other dialogs alone. */
  function hide() {
    if (isShown.value) change({ dialog: '' })
  }

  if (onShow || onHide) {
    watch(isShown, (shown) => (shown ? onShow?.(parameter.value as Parameter) : onHide?.()))
    // A dialog is mounted when it is first shown, and that is its first call. Its first frame has what the call brings.
    tryOnBeforeMount(() => isShown.value && onShow?.(parameter.value as Parameter))
  }

  return { isShown, parameter, show, hide }
}
