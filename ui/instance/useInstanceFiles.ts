import { refDebounced } from '@vueuse/core'
import { computed, shallowReactive, watchEffect, type InjectionKey, type Ref } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceInstallServiceMethods } from '#shared/services/InstanceInstallService'
import { InstanceInstallStatus } from '#shared/state/InstanceInstallStatus'
import { useSharedState } from '../shell/services/useSharedState.ts'
import { countProblems, type ResumeProblems } from './resumeProblems.ts'

type InstanceFiles = ReturnType<typeof useInstanceFiles>
export const kInstanceFiles: InjectionKey<InstanceFiles> = Symbol('InstanceFiles')

/** Whether an instance has all its files. "updating": it still works as before the update. "unfinished": it has never been complete. */
type Completeness = 'unknown' | 'whole' | 'updating' | 'unfinished'

/** Delay before the check for missing files is shown as loading, in ms. Most checks are short. */
const STEADY = 400

/** Tracks the files that are still to be installed into the selected instance, and resumes their installation. */
export function useInstanceFiles(
  path: Ref<string>,
  service: Pick<InstanceInstallServiceMethods, 'watchInstanceInstall' | 'resumeInstanceInstall' | 'giveUpInstall'>,
) {
  const { state, isValidating, error } = useSharedState(async () => (path.value ? service.watchInstanceInstall(path.value) : undefined), InstanceInstallStatus)
  const completeness = computed((): Completeness => {
    if (!state.value) return 'unknown'
    const { pendingFileCount, canGiveUp } = state.value
    if (!pendingFileCount) return 'whole'
    return canGiveUp ? 'updating' : 'unfinished'
  })
  const isSlow = refDebounced(isValidating, STEADY)
  // Running installations, and the problems of the last attempts, by the path of the instance.
  const resuming = shallowReactive(new Set<string>())
  const problems = shallowReactive(new Map<string, ResumeProblems>())
  const current = computed(() => problems.get(path.value))
  // Forget the problems once no file is missing: the files were installed in another way, or a new instance has got the path.
  watchEffect(() => completeness.value === 'whole' && problems.delete(path.value))

  /**
   * Continues the installation of an instance's missing files.
   * @param overrides files that replace those with wrong digests
   */
  async function resumeInstall(path: string, overrides?: InstanceFile[]) {
    if (resuming.has(path)) return
    resuming.add(path)
    try {
      problems.set(path, countProblems(problems.get(path), await service.resumeInstanceInstall(path, overrides)))
    } finally {
      resuming.delete(path)
    }
  }

  async function giveUpInstall(path: string) {
    await service.giveUpInstall(path)
    problems.delete(path)
  }

  return {
    instanceInstallStatus: state,
    completeness,
    pendingFileCount: computed(() => state.value?.pendingFileCount ?? 0),
    /** Missing files of the instance that no source could provide. */
    unresolvedFiles: computed(() => state.value?.unresolvedFiles ?? []),
    isValidating: computed(() => isValidating.value && (!state.value || isSlow.value)),
    error,
    isResumingInstall: (path: string) => resuming.has(path),
    resumeInstall,
    /** Cancels an update. The instance then stays as it was before the update. */
    giveUpInstall,
    /** Number of installation attempts in a row with the same wrong digests. */
    shouldHintUserSkipChecksum: computed(() => current.value?.count ?? 0),
    blockingFiles: computed(() => current.value?.files ?? []),
    /** Problems of the last installation attempt, if digests did not match. Each attempt creates a new record. */
    mismatch: computed(() => (current.value?.count ? current.value : undefined)),
    resetChecksumError: () => void problems.delete(path.value),
    unzipFileNotFound: computed(() => current.value?.missingEntry),
  }
}
