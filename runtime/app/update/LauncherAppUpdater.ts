/*
 * The contract for whatever updates the launcher: a check yields the update info that downloading
 * and installing take, and the key registers the implementation.
 */
import type { UpdateInfo } from '#shared/updates/UpdateInfo'
import type { InjectionKey } from '../../core/registry/ObjectFactory.ts'
import type { BaseTask } from '../../core/tasks/BaseTask.ts'

export interface LauncherAppUpdater {
  checkUpdateTask(): BaseTask<UpdateInfo>
  downloadUpdateTask(update: UpdateInfo): BaseTask<void>
  installUpdateAndQuit(update: UpdateInfo): Promise<void>
}

export const kUpdater: InjectionKey<LauncherAppUpdater> = Symbol('LauncherAppUpdater')
