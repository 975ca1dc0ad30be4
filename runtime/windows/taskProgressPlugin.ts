import type { BaseTask } from '../core/tasks/BaseTask.ts'
import { kTasks } from '../core/tasks/keys.ts'
import type { LauncherAppController } from './LauncherAppController.ts'

/** Shows how far the active task is on the taskbar, and tells its end to a user who looks elsewhere. */
export async function taskProgressPlugin(this: LauncherAppController) {
  const { emitter, getActiveTask } = await this.app.registry.get(kTasks)

  let shown = -1
  const showProgress = (progress: number) => {
    // A download reports every piece it gets: far more than the taskbar can show.
    const rounded = Math.round(progress * 100) / 100
    if (rounded === shown) return
    shown = rounded
    void this.activeWindow?.setProgressBar(rounded)
  }

  emitter.on('update', (_tree, task) => {
    if (task === getActiveTask()) showProgress(getProgress(task))
  })

  const notify = (title: string) => {
    if (this.activeWindow?.isFocused()) return
    void this.app.host.showNotification({
      title: this.i18n.t(title),
      body: this.i18n.t('task.continue'),
      icon: this.app.builtinAppManifest.iconSets?.darkDockIcon,
      onClick: () => this.requireFocus(),
    })
  }

  const end = (title?: string) => (_tree: string, task: BaseTask) => {
    if (task !== getActiveTask()) return
    showProgress(-1)
    // Only what it found is news, and whoever asked for it is told.
    if (title && task.name !== 'checkUpdate') notify(title)
  }
  emitter.on('success', end('task.success'))
  emitter.on('fail', end('task.fail'))
  emitter.on('cancel', end())
}

/** The done part of a task, or -1 while that is not known. */
function getProgress({ progress, total }: BaseTask): number {
  return total > 0 && progress <= total ? progress / total : -1
}
