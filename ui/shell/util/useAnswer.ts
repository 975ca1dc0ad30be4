import { watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'

interface Options {
  /** How long to wait for the question to settle, in milliseconds. One about something else is asked at once. */
  delay?: number
  /** What the question is about, such as an instance. An answer about something else is none. */
  about?: () => string
}

/**
 * Follows a question that changes. Each new question is asked once, and what an older one brings is dropped.
 *
 * @param question all that the answer depends on, as text, so that records that are replaced by equal ones ask nothing
 * @param ask hears from its signal as soon as the question has changed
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
  /** One that changes and is at once what it was has been dropped, too, and must be asked again. */
  const changes = ref(0)
  function drop() {
    stop()
    changes.value++
  }
  // At once, and not when the next question is asked: by then the old answer may have been acted upon.
  watch(current, drop, { flush: 'sync' })
  // Somebody may have asked already, or it is the old question again.
  watchDebounced(changes, () => (isPending.value && !isAsking.value ? refresh() : undefined), {
    debounce: () => (askedAbout === subject.value ? delay : 0),
    immediate: true,
  })
  onScopeDispose(stop)

  return {
    /** The last answer. While `isPending`, it belongs to an older question about the same. */
    answer: computed(() => (last.value?.subject === subject.value ? last.value.answer : undefined)),
    error,
    isPending,
    /** Asks the same question again. */
    refresh,
  }
}
