import { refDebounced } from '@vueuse/core'
import { computed, shallowReactive, watchEffect, type InjectionKey, type Ref } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceInstallServiceMethods } from '#shared/services/InstanceInstallService'
import { InstanceInstallStatus } from '#shared/state/InstanceInstallStatus'
import { useSharedState } from '../shell/services/useSharedState.ts'
import { countProblems, type ResumeProblems } from './resumeProblems.ts'

type InstanceFiles = ReturnType<typeof useInstanceFiles>
export const kInstanceFiles: InjectionKey<InstanceFiles> = Symbol('InstanceFiles')

/** An update leaves a game whole until its own files are there. One whose first files are still to come is unfinished. */
type Completeness = 'unknown' | 'whole' | 'updating' | 'unfinished'

/** The folder of an instance is looked at often and quickly. Nobody needs to see that. */
const STEADY = 400

/** Follows the files that are still to be installed into the selected instance, and goes on installing them. */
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
  // Both by the path of the instance.
  const resuming = shallowReactive(new Set<string>())
  const problems = shallowReactive(new Map<string, ResumeProblems>())
  const current = computed(() => problems.get(path.value))
  // The files may have come in another way, or to another game of this name.
  watchEffect(() => completeness.value === 'whole' && problems.delete(path.value))

  /** @param overrides take the place of files whose digests are wrong */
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
    /** How many files are still to come, be it for the game or for its update. */
    pendingFileCount: computed(() => state.value?.pendingFileCount ?? 0),
    /** The files that no source could supply. */
    unresolvedFiles: computed(() => state.value?.unresolvedFiles ?? []),
    isValidating: computed(() => isValidating.value && (!state.value || isSlow.value)),
    error,
    isResumingInstall: (path: string) => resuming.has(path),
    resumeInstall,
    /** The game is then what it was before. */
    giveUpInstall,
    /** How often the same digests did not match: then the user may accept the files as they are. */
    shouldHintUserSkipChecksum: computed(() => current.value?.count ?? 0),
    blockingFiles: computed(() => current.value?.files ?? []),
    /** What stands for the last attempt, if digests did not match. Each has a record of its own. */
    mismatch: computed(() => (current.value?.count ? current.value : undefined)),
    resetChecksumError: () => void problems.delete(path.value),
    /** A file that is missing in its archive. */
    unzipFileNotFound: computed(() => current.value?.missingEntry),
  }
}
