import { until } from '@vueuse/core'
import { Mutex } from 'async-mutex'
import { computed, shallowReactive, watch, type InjectionKey } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { DiagnoseServiceKey, InstallServiceKey, InstanceServiceKey, JavaServiceKey, VersionServiceKey } from '#shared/services/keys'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import type { Instances } from '../../shell/models/useInstances.ts'
import type { JavaContext } from '../../shell/models/useJavaContext.ts'
import type { LocalVersions } from '../../shell/models/useLocalVersions.ts'
import { recordException } from '../../shell/services/telemetry.ts'
import { useService } from '../../shell/services/useService.ts'
import { failures, keepWindowFor } from '../../shell/tasks/keepWindowFor.ts'
import { useAnswer } from '../../shell/util/useAnswer.ts'
import type { InstanceVersion } from '../useInstanceVersion.ts'
import { createInstaller, type InstallerTools } from './createInstaller.ts'
import { diagnoseVersion } from './diagnoseVersion.ts'
import { findVersionJava } from './findVersionJava.ts'
import { followInstruction, hasSameRuntime, hasWholeRuntime, isComplete, isStillWanted } from './followInstruction.ts'
import type { InstallInstruction } from './InstallInstruction.ts'
import { useInstallFailure } from './useInstallFailure.ts'

type InstanceVersionInstall = ReturnType<typeof useInstanceVersionInstall>
export const kInstanceVersionInstall: InjectionKey<InstanceVersionInstall> = Symbol('InstanceVersionInstall')

export function useInstanceVersionInstall(
  { selectedInstance: path, instances }: Instances,
  { resolvedVersion, isValidating, refreshResolvedVersion }: InstanceVersion,
  { versions, servers }: LocalVersions,
  { all: javas, isValidating: isFindingJavas }: JavaContext,
) {
  const diagnoseService = useService(DiagnoseServiceKey)
  const { editInstance } = useService(InstanceServiceKey)
  const cache = injection(kFetchCacheConfig)
  const tellFailure = useInstallFailure()
  const tools: InstallerTools = {
    diagnoseService,
    installService: useService(InstallServiceKey),
    versionService: useService(VersionServiceKey),
    javaService: useService(JavaServiceKey),
    read: (list) => getCached(list, cache),
    instances,
    javas,
    versions,
    servers,
  }
  const installer = createInstaller(tools)

  /** Locks of instances, by path. While something is being installed for an instance, it is not checked. The locks are not reentrant. */
  const locks = new Map<string, Mutex>()
  function getInstanceLock(path: string): Mutex {
    const lock = locks.get(path) ?? new Mutex()
    locks.set(path, lock)
    return lock
  }

  function findMissingJava(version: ResolvedVersion, instancePath: string, javas: readonly JavaRecord[]) {
    const java = findVersionJava(instances.value, javas, version, instancePath)
    return typeof java === 'string' ? undefined : java
  }

  async function getInstallInstruction(
    instance: string,
    runtime: RuntimeVersions,
    version: string,
    resolved: ResolvedVersion | undefined,
    javas: readonly JavaRecord[],
  ): Promise<InstallInstruction> {
    const wanted = { instance, runtime: { ...runtime }, version }
    if (!resolved) return wanted
    const findings = await diagnoseVersion(diagnoseService, resolved, runtime)
    return { ...wanted, ...findings, java: findMissingJava(resolved, instance, javas) }
  }

  async function installAll(instruction: InstallInstruction): Promise<boolean> {
    try {
      const version = await followInstruction(instruction, installer, tools)
      const instance = instances.value.find(({ path }) => path === instruction.instance)
      if (version && instance && isStillWanted(instruction, instance)) {
        await editInstance({ instancePath: instance.path, version })
      }
      return true
    } catch (error) {
      recordException(error)
      failures.value++
      tellFailure(error, instruction.runtime)
      return false
    }
  }

  /** Paths of the instances for which a version is being installed. */
  const installing = shallowReactive(new Set<string>())

  /**
   * Installs what an instance lacks. If that fails, notifies the user and returns false. Also returns false as soon as the instance gets
   * other versions: the old ones may take long, or be paused.
   */
  async function handleInstallInstruction(instruction: InstallInstruction): Promise<boolean> {
    const isReplaced = () => instances.value.some((instance) => instance.path === instruction.instance && !hasWholeRuntime(instruction, instance))
    const replaced = createPromiseSignal<boolean>()
    const stop = watch(isReplaced, (is) => is && replaced.resolve(false))
    installing.add(instruction.instance)
    return Promise.race([installAll(instruction), replaced]).finally(() => {
      stop()
      installing.delete(instruction.instance)
    })
  }

  const diagnosis = useAnswer(
    () => {
      const { instance, version, requirements, id } = resolvedVersion.value ?? {}
      return JSON.stringify([instance, version, requirements, id])
    },
    async (signal) => {
      const resolved = resolvedVersion.value
      if (!resolved) return undefined
      const { instance, version, requirements } = resolved
      return getInstanceLock(instance).runExclusive(() => {
        signal.throwIfAborted()
        return getInstallInstruction(instance, requirements, version, resolved.id ? resolved : undefined, javas.value)
      })
    },
  )

  // While the search for Java runtimes is running, it would seem that there are none.
  const loading = computed(() => isValidating.value || isFindingJavas.value || diagnosis.isPending.value)
  /** What the selected instance lacks to start. Undefined while it is being checked. */
  const instruction = computed<InstallInstruction | undefined>(() => {
    const resolved = resolvedVersion.value
    if (!resolved || loading.value || !diagnosis.answer.value) return undefined
    // Java runtimes can be added and removed without any change to the version's files.
    return { ...diagnosis.answer.value, java: resolved.id ? findMissingJava(resolved, resolved.instance, javas.value) : undefined }
  })

  /** Paths of the instances that `installMissing` is working on, until they have been checked again. */
  const fixing = shallowReactive(new Set<string>())

  async function installMissing(): Promise<void> {
    const selected = path.value
    await until(loading).toBe(false)
    const current = instruction.value
    if (current?.instance !== selected || isComplete(current) || fixing.has(selected)) return
    fixing.add(selected)
    let isGrown = false
    try {
      await getInstanceLock(selected).runExclusive(async () => {
        const isDone = await handleInstallInstruction(current)
        const instance = instances.value.find(({ path }) => path === selected)
        isGrown = isDone && !!instance && !hasSameRuntime(current, instance)
        // The installation may have changed the files that describe the version, so read them again.
        if (selected === path.value) await refreshResolvedVersion()
      })
      // The check needs the lock, which is free only now. Another instance may be selected by now that lacked the same files.
      const diagnosed = diagnosis.isPending.value ? undefined : diagnosis.refresh()
      if (selected === path.value) await diagnosed
    } finally {
      fixing.delete(selected)
    }
    // A mod that was added meanwhile may have added its loader to the instance. The loader is then installed, too.
    if (isGrown && selected === path.value) await installMissing()
  }

  return {
    instruction,
    loading,
    /** Whether something is being installed for the selected instance. */
    fixing: computed(() => fixing.has(path.value) || installing.has(path.value)),
    error: diagnosis.error,
    /** Installs what the selected instance lacks, as soon as the check has finished. */
    fix: () => keepWindowFor(installMissing()),
    getInstanceLock,
    getInstallInstruction,
    handleInstallInstruction,
    install: installer.install,
    installServer: installer.installServer,
  }
}
