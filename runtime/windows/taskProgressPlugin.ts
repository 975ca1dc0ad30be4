import type { BaseTask } from '../core/tasks/BaseTask.ts'
import { kTasks } from '../core/tasks/keys.ts'
import type { LauncherAppController } from './LauncherAppController.ts'

/** Shows the progress of the active task on the taskbar, and notifies the user of its end if another program has the focus. */
export async function taskProgressPlugin(this: LauncherAppController) {
  const { emitter, getActiveTask } = await this.app.registry.get(kTasks)

  let shown = -1
  const showProgress = (progress: number) => {
    // Rounded, as downloads report their progress far more often than the taskbar can show it.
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
    // The end of an update check is no news. Only its result is shown, where the user has started the check.
    if (title && task.name !== 'checkUpdate') notify(title)
  }
  emitter.on('success', end('task.success'))
  emitter.on('fail', end('task.fail'))
  emitter.on('cancel', end())
}

/** Finished part of a task, from 0 to 1, or -1 while its size is unknown. */
function getProgress({ progress, total }: BaseTask): number {
  return total > 0 && progress <= total ? progress / total : -1
}
