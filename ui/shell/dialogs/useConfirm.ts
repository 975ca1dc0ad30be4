import { computed, shallowRef } from 'vue'

/** Keeps the target of an action until the user confirms the action. Bind `model` to the dialog that asks. */
export function useConfirm<Target>(onConfirm: (target: Target) => void, onCancel?: (target: Target) => void) {
  const target = shallowRef<Target>()

  const settle = (callback?: (target: Target) => void) => () => {
    if (target.value !== undefined) callback?.(target.value)
    target.value = undefined
  }

  return {
    target,
    model: computed({
      get: () => target.value !== undefined,
      set: (shown) => {
        if (!shown) target.value = undefined
      },
    }),
    show: (value: Target) => void (target.value = value),
    confirm: settle(onConfirm),
    cancel: settle(onCancel),
  }
}
