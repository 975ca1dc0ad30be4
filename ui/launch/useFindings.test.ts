/*
 * Runs `useFindings` against hand-made models and changes their refs to play through selections,
 * checks and installations. The first test follows the results remembered for each path, the
 * second the delay before files count as missing. The models are provided by an app that is never
 * mounted, as only its injections are needed.
 */
import { computed, createApp, effectScope, nextTick, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { createTemplate } from '#shared/instances/Instance'
import { TaskState } from '#shared/tasks/TaskState'
import type { InstallInstruction } from '../instance/install/InstallInstruction.ts'
import { kInstanceVersionInstall } from '../instance/install/useInstanceVersionInstall.ts'
import { kInstanceFiles } from '../instance/useInstanceFiles.ts'
import { kInstanceJava } from '../instance/useInstanceJava.ts'
import { kInstanceJavaDiagnose } from '../instance/useInstanceJavaDiagnose.ts'
import { kLaunchTask } from '../instance/useLaunchTask.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { kInstances } from '../shell/models/useInstances.ts'
import { useFindings } from './useFindings.ts'

function setUp() {
  const path = ref('/ready')
  const paths = ref(['/ready', '/broken'])
  const loading = ref(false)
  const fixing = ref(false)
  const status = ref(TaskState.Idle)
  const instanceInstallStatus = shallowRef<{ pendingFileCount: number; isInstalling?: boolean }>()
  // A path that is not in the list gets a record with an empty path, just as if the record had not
  // arrived yet.
  const instance = computed(() => ({ ...createTemplate(), path: paths.value.find((each) => each === path.value) ?? '' }))
  // There is no instruction during a check. Afterwards, every path but "/ready" lacks its version,
  // which makes exactly one issue.
  const instruction = computed(() =>
    loading.value ? undefined : ({ resolvedVersion: path.value === '/ready' ? '1' : undefined, runtime: {} } as InstallInstruction),
  )
  const certain = { isValidating: ref(false) }
  const app = createApp({})
    .provide(kInstance, { path, instance } as never)
    .provide(kInstances, certain as never)
    .provide(kInstanceVersionInstall, { loading, fixing, instruction } as never)
    .provide(kInstanceFiles, { ...certain, isResumingInstall: () => false, unzipFileNotFound: ref(), instanceInstallStatus } as never)
    .provide(kInstanceJava, certain as never)
    .provide(kInstanceJavaDiagnose, { issue: ref() } as never)
    .provide(kLaunchTask, { status } as never)
  const { findings, isUncertain } = app.runWithContext(() => effectScope().run(useFindings))!
  // Undefined means that nothing is known of the instance, 0 that a check found nothing to
  // install.
  const countIssues = () => findings.value?.installIssues.length
  return { path, paths, loading, fixing, status, instanceInstallStatus, findings, isUncertain, countIssues }
}

test('what was found of an instance stands while it is looked at again, and never for another one', async () => {
  const { path, paths, loading, fixing, isUncertain, countIssues } = setUp()

  /** Selects an instance. Returns the number of its issues at once, and after the check. */
  async function select(next: string) {
    // Loading has to start before the path changes. Otherwise the synchronous watcher would store
    // a result for the new path at once, and `atOnce` would never be undefined.
    loading.value = true
    path.value = next
    const atOnce = countIssues()
    // The watcher that forgets the lacks of the instance just left is not synchronous. It runs
    // during this wait.
    await nextTick()
    loading.value = false
    return [atOnce, countIssues()]
  }
  expect(countIssues()).toBe(0)
  expect(await select('/broken')).toEqual([undefined, 1])
  loading.value = true
  expect(countIssues()).toBe(1)
  // A result without any lack is kept when the user leaves the instance, so "/ready" has its 0 at
  // once.
  expect(await select('/ready')).toEqual([0, 0])
  // The issue may have been solved while another instance was selected.
  expect(await select('/broken')).toEqual([undefined, 1])

  // An installation has ended, and the instance has not been checked again yet.
  fixing.value = true
  // The next check starts before the installation ends. With the two lines swapped, the issue
  // would be stored again in between.
  loading.value = true
  fixing.value = false
  expect(countIssues()).toBeUndefined()
  loading.value = false
  expect(countIssues()).toBe(1)

  // The check has ended, but "/new" has no record yet, so its result is not stored until the list
  // contains it.
  expect(await select('/new')).toEqual([undefined, undefined])
  expect(isUncertain.value).toBe(true)
  paths.value = [...paths.value, '/new']
  expect(countIssues()).toBe(1)
})

test('files that are being installed are not missing', async () => {
  // The fake timers must be in place before `setUp`, so that the delay in `useFindings` runs on
  // them.
  vi.useFakeTimers()
  const { status, instanceInstallStatus, findings, isUncertain } = setUp()
  // One wait of 300 ms is shorter than the delay of 400 ms, two in a row are longer.
  const wait = () => vi.advanceTimersByTimeAsync(300)
  instanceInstallStatus.value = { pendingFileCount: 0, isInstalling: true }
  await wait()
  expect(isUncertain.value).toBe(true)
  instanceInstallStatus.value = { pendingFileCount: 2 }
  await wait()
  // The running task takes over the two files, so none are left and the delay starts anew once it
  // is idle again.
  status.value = TaskState.Running
  await wait()
  status.value = TaskState.Idle
  await wait()
  // Only 300 ms have passed since the task ended, so the two files are not reported yet. After 600
  // ms they are.
  expect([findings.value?.filesIssue, isUncertain.value]).toEqual([undefined, true])
  await wait()
  expect([findings.value?.filesIssue?.title.key, isUncertain.value]).toEqual(['diagnosis.instanceFiles.title', false])
})
