import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'

/** Time, in ms, after which results are shown without those of slower markets. */
const PATIENCE = 1000

/**
 * Results of several markets, in an order that does not change under the mouse pointer: late results are appended.
 * @param question the search parameters; when they change, the list starts anew
 */
export function useSteadyList<Item extends { id: string }>(
  items: Readonly<Ref<Item[]>>,
  isAwaited: Readonly<Ref<boolean>>,
  question: Readonly<Ref<unknown>>[] = [],
): { items: Readonly<Ref<Item[]>>; answered: Readonly<Ref<string>>; isAnswered: Readonly<Ref<boolean>> } {
  /** The value of `items` that was shown last. Its order may differ from the shown one. */
  let source = isAwaited.value ? [] : items.value
  const shown = shallowRef(source)
  const getQuestion = () => JSON.stringify(question.map(({ value }) => value))
  /** Search parameters of the shown list, as JSON. The next search may have started already. */
  const answered = ref(getQuestion())

  const { isPending: mayWait, start } = useTimeoutFn(() => {}, PATIENCE, { immediate: false })
  watch(isAwaited, (isAwaited) => isAwaited && start(), { immediate: true })
  const follow = () => {
    // Keep the old list until there are new results.
    if (items.value === source || (isAwaited.value && (mayWait.value || !items.value.length))) return
    source = items.value
    shown.value = answered.value === getQuestion() ? keepOrder(shown.value, source) : source
    answered.value = getQuestion()
  }
  // Runs after all other watchers, as until then a market may still have the results of the previous search.
  watch([items, isAwaited, mayWait], follow, { flush: 'post' })
  return { items: shown, answered, isAnswered: computed(() => answered.value === getQuestion()) }
}

export function keepOrder<Item extends { id: string }>(shown: Item[], next: Item[]): Item[] {
  const places = new Map(shown.map(({ id }, place) => [id, place]))
  const getPlace = ({ id }: Item) => places.get(id) ?? shown.length
  return next.toSorted((one, other) => getPlace(one) - getPlace(other))
}
