import { watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch, type MaybeRefOrGetter } from 'vue'

interface Options {
  /** How long to wait for the question to settle, in milliseconds. */
  delay?: MaybeRefOrGetter<number>
}

/**
 * Follows a question that changes. Each new question is asked once, and what an older one brings is dropped.
 *
 * @param question all that the answer depends on, as text, so that records that are replaced by equal ones ask nothing
 * @param ask hears from its signal as soon as the question has changed
 */
export function useAnswer<Answer>(question: () => string, ask: (signal: AbortSignal) => Promise<Answer>, { delay = 0 }: Options = {}) {
  const current = computed(question)
  const answered = ref<string>()
  const isAsking = ref(false)
  const answer = shallowRef<Answer>()
  const error = shallowRef<unknown>()

  let run = new AbortController()
  function stop() {
    run.abort()
    isAsking.value = false
  }

  async function refresh() {
    stop()
    run = new AbortController()
    const { signal } = run
    isAsking.value = true
    const outcome = await ask(signal).then(
      (value) => ({ value, failure: undefined }),
      (failure: unknown) => ({ value: undefined, failure }),
    )
    if (signal.aborted) return
    if (outcome.failure) console.error(outcome.failure)
    answer.value = outcome.value
    error.value = outcome.failure
    answered.value = current.value
    isAsking.value = false
  }

  const isPending = computed(() => isAsking.value || answered.value !== current.value)
  // At once, and not when the next question is asked: by then the old answer may have been acted upon.
  watch(current, stop, { flush: 'sync' })
  // Somebody may have asked already, or it is the old question again.
  watchDebounced(current, () => (isPending.value && !isAsking.value ? refresh() : undefined), { debounce: delay, immediate: true })
  onScopeDispose(stop)

  return {
    /** The last answer. While `isPending`, it belongs to an older question. */
    answer,
    error,
    isPending,
    /** Asks the same question again. */
    refresh,
  }
}
