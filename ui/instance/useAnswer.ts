import { watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, type MaybeRefOrGetter } from 'vue'

interface Options {
  /** How long to wait for the question to settle, in milliseconds. */
  delay?: MaybeRefOrGetter<number>
}

/**
 * Follows a question that changes. Each new question is asked once, and what an older one brings is dropped.
 *
 * @param question all that the answer depends on, as text, so that records that are replaced by equal ones ask nothing
 */
export function useAnswer<Answer>(question: () => string, ask: (signal: AbortSignal) => Promise<Answer>, { delay = 0 }: Options = {}) {
  const current = computed(question)
  const answered = ref<string>()
  const isAsking = ref(false)
  const answer = shallowRef<Answer>()
  const error = shallowRef<unknown>()
  let run = new AbortController()
  /** The question of the latest run. */
  let latest: string | undefined

  async function refresh() {
    run.abort()
    run = new AbortController()
    const { signal } = run
    const asked = (latest = current.value)
    isAsking.value = true
    const outcome = await ask(signal).then(
      (value) => ({ value, failure: undefined }),
      (failure: unknown) => ({ value: undefined, failure }),
    )
    if (signal.aborted) return
    isAsking.value = false
    if (asked !== current.value) return
    if (outcome.failure) console.error(outcome.failure)
    answer.value = outcome.value
    error.value = outcome.failure
    answered.value = asked
  }

  // Somebody may have asked it already, or it is the old question again.
  const isKnown = () => (isAsking.value ? latest : answered.value) === current.value
  watchDebounced(current, () => (isKnown() ? undefined : refresh()), { debounce: delay, immediate: true })
  onScopeDispose(() => run.abort())

  return {
    /** The last answer. While `isPending`, it belongs to an older question. */
    answer,
    error,
    isPending: computed(() => isAsking.value || answered.value !== current.value),
    /** Asks the same question again. */
    refresh,
  }
}
