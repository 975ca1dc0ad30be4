import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'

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
): { items: Readonly<Ref<Item[]>>; answered: Readonly<Ref<string>>; isAnswered: Readonly<Ref<boolean>> } {
  /** The list that was shown last, in the order in which the markets gave it. */
  let source = isAwaited.value ? [] : items.value
  const shown = shallowRef(source)
  const getQuestion = () => JSON.stringify(question.map(({ value }) => value))
  /** What the list answers that is shown. The next question may have been asked already. */
  const answered = ref(getQuestion())

  const { isPending: mayWait, start } = useTimeoutFn(() => {}, PATIENCE, { immediate: false })
  watch(isAwaited, (isAwaited) => isAwaited && start(), { immediate: true })
  const follow = () => {
    // Until there is something new, the list of before stays.
    if (items.value === source || (isAwaited.value && (mayWait.value || !items.value.length))) return
    source = items.value
    shown.value = answered.value === getQuestion() ? keepOrder(shown.value, source) : source
    answered.value = getQuestion()
  }
  // Once all markets know what is asked, and not while one of them still has its old answer.
  watch([items, isAwaited, mayWait], follow, { flush: 'post' })
  return { items: shown, answered, isAnswered: computed(() => answered.value === getQuestion()) }
}

/** What is shown stays in its place, and what is new follows. */
export function keepOrder<Item extends { id: string }>(shown: Item[], next: Item[]): Item[] {
  const places = new Map(shown.map(({ id }, place) => [id, place]))
  const getPlace = ({ id }: Item) => places.get(id) ?? shown.length
  return next.toSorted((one, other) => getPlace(one) - getPlace(other))
}
