/*
 * Hands `useTask` a test that compares a task with the instance's path, runtime and versions. The
 * refs are read inside the test, so a later run sees their current values, not those at setup.
 */
import type { InjectionKey, Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { useTask } from '../shell/tasks/useTask.ts'
import { isInstallOf } from './isInstallOf.ts'
import type { InstanceVersion } from './useInstanceVersion.ts'

type LaunchTask = ReturnType<typeof useLaunchTask>
export const kLaunchTask: InjectionKey<LaunchTask> = Symbol('LaunchTask')

export const useLaunchTask = (path: Ref<string>, runtime: Ref<RuntimeVersions>, { versionId, resolvedVersion }: InstanceVersion, isInstalling: Ref<boolean>) =>
  useTask((task) =>
    isInstallOf(task, {
      path: path.value,
      runtime: runtime.value,
      versionId: versionId.value,
      version: resolvedVersion.value,
      isInstalling: isInstalling.value,
    }),
  )
