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

/** What an instance lacks. */
export interface Findings {
  /** What keeps the instance's own files from being complete. */
  filesIssue?: Issue
  /** What else must be installed. */
  installIssues: Issue[]
  hasJavaIssue: boolean
}

/** While files are being installed, their number is there before their task, and for a moment after it. In milliseconds. */
const MOMENT = 400

/** Looks what the selected instance lacks. While it looks again, what was found last still stands. */
export function useFindings() {
  const { path, instance } = injection(kInstance)
  const { isValidating: isListUncertain } = injection(kInstances)
  const install = injection(kInstanceVersionInstall)
  const files = injection(kInstanceFiles)
  const java = injection(kInstanceJava)
  const { issue: javaIssue } = injection(kInstanceJavaDiagnose)
  const task = injection(kLaunchTask)

  // Of a new instance, the path is there before the record.
  const isRecordThere = computed(() => instance.value.path === path.value)
  const isInstalling = computed(() => install.fixing.value || files.isResumingInstall(path.value) || isInstallUnderWay(path.value))
  const installIssues = computed(() => (install.instruction.value ? getInstallIssues(install.instruction.value) : []))
  /** An installation that has no task yet, or none any more. */
  const isInstallingUnseen = computed(() => task.status.value === TaskState.Idle && !!files.instanceInstallStatus.value?.isInstalling)
  /** How many files nobody installs. */
  const leftFiles = computed(() => (task.status.value === TaskState.Idle && files.instanceInstallStatus.value?.pendingFileCount) || 0)
  const areFilesLeft = refDebounced(
    computed(() => leftFiles.value > 0),
    MOMENT,
  )
  /** Whether that must still be known. What lacks its version is to be installed, whatever else it lacks. */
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

  /** By the paths of the instances. */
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
  // What an instance lacks may be there when the user comes back to it: versions and Java are for all.
  watch(path, (_, left) => forgetLacks(left))
  // It would come back between the end of an install and the next look.
  watch(isInstalling, (installs) => installs && forgetLacks(path.value), { flush: 'sync' })

  return {
    /** Empty until something is known of the instance. */
    findings: computed(() => known.get(path.value)),
    isUncertain,
    /** Whether something is being installed for the selected instance. */
    isInstalling,
  }
}
