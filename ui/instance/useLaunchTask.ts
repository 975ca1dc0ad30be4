import type { InjectionKey, Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { useTask } from '../shell/tasks/useTask.ts'
import { isInstallOf } from './isInstallOf.ts'

type LaunchTask = ReturnType<typeof useLaunchTask>
export const kLaunchTask: InjectionKey<LaunchTask> = Symbol('LaunchTask')

/** The task that installs something for the selected instance. */
export const useLaunchTask = (path: Ref<string>, runtime: Ref<RuntimeVersions>, versionId: Ref<string | undefined>) =>
  useTask((task) => isInstallOf(task, { path: path.value, runtime: runtime.value, versionId: versionId.value }))
