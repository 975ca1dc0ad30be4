import { useLocalStorage } from '@vueuse/core'
import { computed, type InjectionKey, type Ref } from 'vue'
import type { InstanceJavaStatus } from './useInstanceJava.ts'

type InstanceJavaDiagnose = ReturnType<typeof useInstanceJavaDiagnose>
export const kInstanceJavaDiagnose: InjectionKey<InstanceJavaDiagnose> = Symbol('InstanceJavaDiagnose')

/** Tells when the Java that the user chose for the selected instance is gone, or does not fit. */
export function useInstanceJavaDiagnose(status: Ref<InstanceJavaStatus | undefined>) {
  /** What the user accepted in spite of a warning: the path of the executable, by the path of the instance. */
  const accepted = useLocalStorage<Record<string, string>>('instanceJavaBypass', {}, { writeDefaults: false })

  const issue = computed(() => {
    // An automatic choice either fits or is installed.
    if (!status.value?.javaPath) return undefined
    const { instance, java, compatible } = status.value
    if (java && accepted.value[instance] === java.path) return undefined
    if (!java?.valid) return 'invalid'
    return compatible ? 'incompatible' : undefined
  })

  /** Gives no more warning about the Java that the instance has now. */
  function bypass() {
    const { instance, java } = status.value ?? {}
    if (issue.value && instance && java) accepted.value = { ...accepted.value, [instance]: java.path }
  }

  return { issue, bypass }
}
