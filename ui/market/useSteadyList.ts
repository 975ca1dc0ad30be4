import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef, watch, type Ref } from 'vue'

/** So long, in milliseconds, the slowest market keeps the others waiting. */
const PATIENCE = 1000

/**
 * A list that several markets fill, each in its own time. Nothing in it moves from under the pointer: it waits a moment
 * for all of them, and what comes later follows what is there.
 *
 * @param question what the list answers: with another one, it begins anew
 */
export function useSteadyList<Item extends { id: string }>(
  items: Readonly<Ref<Item[]>>,
  isAwaited: Readonly<Ref<boolean>>,
  question: Readonly<Ref<unknown>>[] = [],
): { items: Readonly<Ref<Item[]>>; answers: Readonly<Ref<number>> } {
  /** The list that was shown last, in the order in which the markets gave it. */
  let source = isAwaited.value ? [] : items.value
  const shown = shallowRef(source)
  /** How often the list has begun anew. */
  const answers = ref(0)

  let isNew = false
  watch(question, () => void (isNew = true))

  const { isPending: mayWait, start } = useTimeoutFn(() => {}, PATIENCE, { immediate: false })
  watch(isAwaited, (isAwaited) => isAwaited && start(), { immediate: true })
  watch([items, isAwaited, mayWait], () => {
    // Until there is something new, the list of before stays.
    if (items.value === source || (isAwaited.value && (mayWait.value || !items.value.length))) return
    source = items.value
    shown.value = isNew ? source : keepOrder(shown.value, source)
    if (isNew) answers.value++
    isNew = false
  })
  return { items: shown, answers }
}

/** What is shown stays in its place, and what is new follows. */
export function keepOrder<Item extends { id: string }>(shown: Item[], next: Item[]): Item[] {
  const places = new Map(shown.map(({ id }, place) => [id, place]))
  const getPlace = ({ id }: Item) => places.get(id) ?? shown.length
  return next.toSorted((one, other) => getPlace(one) - getPlace(other))
}
