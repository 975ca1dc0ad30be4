import { useLocalStorage } from '@vueuse/core'
import { computed, watch, type InjectionKey, type Ref } from 'vue'
import type { InstanceJavaStatus } from './useInstanceJava.ts'

type InstanceJavaDiagnose = ReturnType<typeof useInstanceJavaDiagnose>
export const kInstanceJavaDiagnose: InjectionKey<InstanceJavaDiagnose> = Symbol('InstanceJavaDiagnose')

export function useInstanceJavaDiagnose(status: Ref<InstanceJavaStatus | undefined>) {
  /** Java executables that the user has accepted in spite of a warning, by the path of the instance. */
  const accepted = useLocalStorage<Record<string, string>>('instanceJavaBypass', {}, { writeDefaults: false })
  /** Major version of the Java that each instance needs, by path. */
  const needed = new Map<string, number>()
  watch(
    status,
    (now) => {
      // Show no warning without an installed version: the Java that the game needs is only a guess then.
      if (!now || now.noVersion) return
      const { instance, javaVersion } = now
      // A Java that the user has accepted for one version of the game may not work for the next one.
      if ((needed.get(instance) ?? javaVersion.majorVersion) !== javaVersion.majorVersion) {
        const { [instance]: _, ...others } = accepted.value
        accepted.value = others
      }
      needed.set(instance, javaVersion.majorVersion)
    },
    { immediate: true },
  )

  const issue = computed(() => {
    // Show no warning about an automatically chosen Java: it fits, or will be installed.
    if (!status.value?.javaPath) return undefined
    const { instance, java, compatible } = status.value
    if (java && accepted.value[instance] === java.path) return undefined
    if (!java?.valid) return 'invalid'
    return compatible ? 'incompatible' : undefined
  })

  /** Accepts the current Java of the instance, so that no more warnings are shown about it. */
  function bypass() {
    const { instance, java } = status.value ?? {}
    if (issue.value && instance && java) accepted.value = { ...accepted.value, [instance]: java.path }
  }

  return { issue, bypass }
}
