import { useLocalStorage } from '@vueuse/core'
import { computed, watch, type InjectionKey, type Ref } from 'vue'
import type { InstanceJavaStatus } from './useInstanceJava.ts'

type InstanceJavaDiagnose = ReturnType<typeof useInstanceJavaDiagnose>
export const kInstanceJavaDiagnose: InjectionKey<InstanceJavaDiagnose> = Symbol('InstanceJavaDiagnose')

/** Tells when the Java that the user chose for the selected instance is gone, or does not fit. */
export function useInstanceJavaDiagnose(status: Ref<InstanceJavaStatus | undefined>) {
  /** What the user accepted in spite of a warning: the path of the executable, by the path of the instance. */
  const accepted = useLocalStorage<Record<string, string>>('instanceJavaBypass', {}, { writeDefaults: false })
  /** Which Java each instance needs, as far as this window knows. */
  const needed = new Map<string, number>()
  watch(
    status,
    (now) => {
      // Without its version, what a game needs is a guess.
      if (!now || now.noVersion) return
      const { instance, javaVersion } = now
      // A Java that was accepted for one version of the game may not do for the next one.
      if ((needed.get(instance) ?? javaVersion.majorVersion) !== javaVersion.majorVersion) {
        const { [instance]: _, ...others } = accepted.value
        accepted.value = others
      }
      needed.set(instance, javaVersion.majorVersion)
    },
    { immediate: true },
  )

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
