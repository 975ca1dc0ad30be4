import { refDebounced } from '@vueuse/core'
import { computed, shallowReactive, watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { kInstanceVersionInstall } from '../instance/install/useInstanceVersionInstall.ts'
import { kInstanceFiles } from '../instance/useInstanceFiles.ts'
import { kInstanceJava } from '../instance/useInstanceJava.ts'
import { kInstanceJavaDiagnose } from '../instance/useInstanceJavaDiagnose.ts'
import { kLaunchTask } from '../instance/useLaunchTask.ts'
import { isInstallUnderWay } from '../market/installing/takeTurn.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { kInstances } from '../shell/models/useInstances.ts'
import { getInstallIssues, type Issue } from './getInstallIssues.ts'

export interface Findings {
  filesIssue?: Issue
  /** Messages about everything that the instance lacks, except for its own files. */
  installIssues: Issue[]
  hasJavaIssue: boolean
}

/**
 * Delay before files that are not installed yet count as missing, in ms. Their number appears before the task that installs them, and
 * disappears after it.
 */
const MOMENT = 400

/** Checks what the selected instance lacks. The last result applies until the next check has finished. */
export function useFindings() {
  const { path, instance } = injection(kInstance)
  const { isValidating: isListUncertain } = injection(kInstances)
  const install = injection(kInstanceVersionInstall)
  const files = injection(kInstanceFiles)
  const java = injection(kInstanceJava)
  const { issue: javaIssue } = injection(kInstanceJavaDiagnose)
  const task = injection(kLaunchTask)

  // Whether `instance` is already the selected one. When the user selects another instance, its path arrives before its record.
  const isRecordThere = computed(() => instance.value.path === path.value)
  const isInstalling = computed(() => install.fixing.value || files.isResumingInstall(path.value) || isInstallUnderWay(path.value))
  const installIssues = computed(() => (install.instruction.value ? getInstallIssues(install.instruction.value) : []))
  /** Whether files of the instance are being installed, although the task does not exist yet or has already ended. */
  const isInstallingUnseen = computed(() => task.status.value === TaskState.Idle && !!files.instanceInstallStatus.value?.isInstalling)
  /** Number of the instance's missing files that no task is installing. */
  const leftFiles = computed(() => (task.status.value === TaskState.Idle && files.instanceInstallStatus.value?.pendingFileCount) || 0)
  const areFilesLeft = refDebounced(
    computed(() => leftFiles.value > 0),
    MOMENT,
  )
  /** Whether it is still unknown if the instance lacks files. This does not matter if anything else has to be installed. */
  const areFilesUncertain = computed(
    () => (files.isValidating.value || isInstallingUnseen.value || (leftFiles.value > 0 && !areFilesLeft.value)) && !installIssues.value.length,
  )
  const isUncertain = computed(
    () => !isRecordThere.value || isListUncertain.value || install.loading.value || java.isValidating.value || areFilesUncertain.value,
  )

  const filesIssue = computed<Issue | undefined>(() => {
    const file = files.unzipFileNotFound.value
    const counts = leftFiles.value
    if (!file && !counts) return undefined
    const [name, args] = file ? ['unzipFileNotFound', { file }] : ['instanceFiles', { counts }]
    return { title: { key: `diagnosis.${name}.title` }, description: { key: `diagnosis.${name}.description`, args } }
  })
  const look = (): Findings => ({
    filesIssue: filesIssue.value,
    installIssues: installIssues.value,
    hasJavaIssue: !!javaIssue.value,
  })

  /** What each instance lacked at its last check, by its path. */
  const known = shallowReactive(new Map<string, Findings>())
  watch(
    () => (isUncertain.value || isInstalling.value ? undefined : look()),
    (found) => found && known.set(path.value, found),
    { immediate: true, flush: 'sync' },
  )
  function forgetLacks(path: string) {
    const { filesIssue, installIssues = [], hasJavaIssue } = known.get(path) ?? {}
    if (filesIssue || installIssues.length || hasJavaIssue) known.delete(path)
  }
  // Forget what the instance lacks when the user leaves it. Versions and Java runtimes are shared, so they may be installed for another
  // instance meanwhile.
  watch(path, (_, left) => forgetLacks(left))
  // Forget what the instance lacks when an installation starts. It would be shown again between the end of that and the next check.
  watch(isInstalling, (installs) => installs && forgetLacks(path.value), { flush: 'sync' })

  return {
    findings: computed(() => known.get(path.value)),
    isUncertain,
    isInstalling,
  }
}
