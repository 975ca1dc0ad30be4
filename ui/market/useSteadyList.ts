import { useTimeoutFn } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'

/** So long, in milliseconds, the slowest market keeps the others waiting. */
const PATIENCE = 3000

/**
 * A list that several markets fill, each in its own time. It changes once, when the last of them has answered: otherwise
 * cards would move from under the pointer with each answer.
 */
export function useSteadyList<Item>(items: Readonly<Ref<Item[]>>, isAwaited: Readonly<Ref<boolean>>): Readonly<Ref<Item[]>> {
  const shown = shallowRef(isAwaited.value ? [] : items.value)
  const { isPending: mayWait, start } = useTimeoutFn(() => {}, PATIENCE)
  watch(isAwaited, (isAwaited) => isAwaited && start())
  watch([items, isAwaited, mayWait], () => {
    if (!isAwaited.value || !mayWait.value) shown.value = items.value
  })
  return shown
}
