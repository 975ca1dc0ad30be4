import { watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'

interface Options {
  /** Delay, in ms, before a request with new parameters is sent. A request about another subject is sent at once. */
  delay?: number
  /** Subject of the request, such as an instance. An answer about another subject is not returned. */
  about?: () => string
}

/**
 * Sends a request again whenever its parameters change. Answers to older requests are ignored.
 * @param question all parameters of the request, as text: a record that is replaced by an equal one then changes nothing
 * @param ask sends the request. The signal aborts when the parameters change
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
  /**
   * Number of changes of the parameters. If they change and change back at once, the request has been aborted, too, and must be
   * sent again.
   */
  const changes = ref(0)
  function drop() {
    stop()
    changes.value++
  }
  // The watcher is synchronous, so that the old answer cannot be used after the parameters have changed.
  watch(current, drop, { flush: 'sync' })
  // By now, the request may have been sent by `refresh`, or its parameters may be the answered ones again.
  watchDebounced(changes, () => (isPending.value && !isAsking.value ? refresh() : undefined), {
    debounce: () => (askedAbout === subject.value ? delay : 0),
    immediate: true,
  })
  onScopeDispose(stop)

  return {
    /** The last answer. While `isPending`, it may belong to older parameters with the same subject. */
    answer: computed(() => (last.value?.subject === subject.value ? last.value.answer : undefined)),
    error,
    isPending,
    refresh,
  }
}
