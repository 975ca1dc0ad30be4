import { watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'

interface Options {
  /** Delay before a changed question is asked, in ms. A question about another subject is asked at once. */
  delay?: number
  /** Subject of the question, such as an instance. An answer about another subject is not returned. */
  about?: () => string
}

/**
 * Asks a question again whenever it changes. Answers to older questions are ignored.
 * @param question everything that the answer depends on, as text: a record that is replaced by an equal one then changes nothing
 * @param ask sends the question. The signal aborts when the question changes
 */
export function useAnswer<Answer>(question: () => string, ask: (signal: AbortSignal) => Promise<Answer>, { delay = 0, about = () => '' }: Options = {}) {
  const current = computed(question)
  const subject = computed(about)
  const answered = ref<string>()
  const isAsking = ref(false)
  const last = shallowRef<{ subject: string; answer?: Answer }>()
  const error = shallowRef<unknown>()

  let run = new AbortController()
  let askedAbout: string | undefined
  function stop() {
    run.abort()
    isAsking.value = false
  }

  async function refresh() {
    stop()
    run = new AbortController()
    const { signal } = run
    askedAbout = subject.value
    isAsking.value = true
    const outcome = await ask(signal).then(
      (value) => ({ value, failure: undefined }),
      (failure: unknown) => ({ value: undefined, failure }),
    )
    if (signal.aborted) return
    if (outcome.failure) console.error(outcome.failure)
    last.value = { subject: subject.value, answer: outcome.value }
    error.value = outcome.failure
    answered.value = current.value
    isAsking.value = false
  }

  const isPending = computed(() => isAsking.value || answered.value !== current.value)
  /** Number of changes. A question that changes and changes back at once has been aborted, too, and must be asked again. */
  const changes = ref(0)
  function drop() {
    stop()
    changes.value++
  }
  // The watcher is synchronous, so that the old answer cannot be used after the question has changed.
  watch(current, drop, { flush: 'sync' })
  // The question may have been asked already, or may be the answered one again.
  watchDebounced(changes, () => (isPending.value && !isAsking.value ? refresh() : undefined), {
    debounce: () => (askedAbout === subject.value ? delay : 0),
    immediate: true,
  })
  onScopeDispose(stop)

  return {
    /** The last answer. While `isPending`, it belongs to an older question about the same subject. */
    answer: computed(() => (last.value?.subject === subject.value ? last.value.answer : undefined)),
    error,
    isPending,
    refresh,
  }
}
