import { until } from '@vueuse/core'
import { computed, type InjectionKey, type Ref } from 'vue'
import type { Instance } from '#shared/instances/Instance'
import { getAutoOrManuallJava, getAutoSelectedJava, type AutoSelectedJava, type JavaCompatibility } from '#shared/java/javaChoice'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { JavaPathState } from '#shared/services/JavaService'
import { InstanceServiceKey, JavaServiceKey } from '#shared/services/keys'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { JavaContext } from '../shell/models/useJavaContext.ts'
import { useService } from '../shell/services/useService.ts'
import { useAnswer } from '../shell/util/useAnswer.ts'
import type { InstanceResolvedVersion } from './useInstanceVersion.ts'

type InstanceJava = ReturnType<typeof useInstanceJava>
export const kInstanceJava: InjectionKey<InstanceJava> = Symbol('InstanceJava')

export interface InstanceJavaStatus extends AutoSelectedJava {
  instance: string
  /** Java executable that the user has chosen. Empty for an automatic choice. */
  javaPath: string
  /** The Java that starts the game. `valid` is false if there is none at the chosen path. */
  java?: JavaRecord
  compatible?: JavaCompatibility
  /** The Java that the launcher would choose automatically. */
  preferredJava?: JavaRecord
}

/** The version that an instance starts with. It has no `id` if it is not installed. */
type InstalledVersion = ResolvedVersion | { id?: undefined }

export function useInstanceJava(instance: Ref<Instance>, resolvedVersion: Ref<InstanceResolvedVersion | undefined>, { all, isValidating }: JavaContext) {
  const { resolveJava, installJava, validateJavaPath } = useService(JavaServiceKey)
  const { editInstance } = useService(InstanceServiceKey)

  const getComputedJava = ({ runtime }: Instance, version: InstalledVersion | undefined) =>
    getAutoSelectedJava(all.value, runtime.minecraft, runtime.forge, version?.id ? version : undefined)

  async function getInstanceJavaStatus(version: InstalledVersion | undefined, instance: Instance): Promise<InstanceJavaStatus> {
    const computedJava = getComputedJava(instance, version)
    const { auto, java = auto.java, quality } = await getAutoOrManuallJava(computedJava, resolveJava, instance.java)
    return { ...auto, instance: instance.path, javaPath: instance.java ?? '', java, compatible: quality, preferredJava: auto.java }
  }

  const { answer, error, isPending } = useAnswer(
    () => {
      const { path, java, runtime } = instance.value
      const version = resolvedVersion.value
      return JSON.stringify([path, java, runtime.minecraft, runtime.forge, !!version, version?.id && version.javaVersion, all.value])
    },
    async () => (resolvedVersion.value ? getInstanceJavaStatus(resolvedVersion.value, instance.value) : undefined),
  )
  /** The Java of the selected instance. Undefined while it is being looked up. */
  const status = computed(() => (isPending.value ? undefined : answer.value))

  /** Checks whether the instance's Java still exists. If it does not, `status` is already updated when the promise resolves. */
  async function checkPresence() {
    const { java } = status.value ?? {}
    // The main process marks a missing Java as invalid in the list of all runtimes.
    if (java?.valid) await validateJavaPath(java.path)
    await until(isPending).toBe(false)
  }

  /** Assigns a suitable Java to the instance. If there is none, installs it. Returns its path. */
  async function switchToFittingJava(): Promise<string> {
    const instancePath = instance.value.path
    const { java, javaVersion } = getComputedJava(instance.value, resolvedVersion.value)
    const { path } = java ?? (await installJava(javaVersion))
    await editInstance({ instancePath, java: path })
    return path
  }

  /** Returns the path of the Java that starts a version for the instance. If there is none and the user has not chosen one, installs it. */
  async function provideJava(version: ResolvedVersion): Promise<string> {
    const { javaPath, java, javaVersion } = await getInstanceJavaStatus(version, instance.value)
    const isThere = java && (javaPath || (await validateJavaPath(java.path)) === JavaPathState.Valid)
    return (isThere ? java : await installJava(javaVersion)).path
  }

  return {
    status,
    java: computed(() => status.value?.java),
    isValidating: computed(() => isPending.value || isValidating.value),
    error,
    getInstanceJavaStatus,
    getComputedJava,
    checkPresence,
    switchToFittingJava,
    provideJava,
  }
}
