/*
 * Watches the top-level tasks and raises an error notification when an installation turns to
 * failed. Each notification names the game if its instance is known, opens the task dialog for
 * more, and can tell whether it is outdated by looking for a newer attempt in the same list.
 */
import { computed, watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { useDialog } from '../dialogs/useDialog.ts'
import { injection } from '../models/injection.ts'
import { kInstances } from '../models/useInstances.ts'
import { useNotifier } from '../notifications/useNotifier.ts'
import type { TaskRecord } from './createTaskRecords.ts'
import { kTaskManager } from './useTaskManager.ts'
import { useTaskName } from './useTaskName.ts'

/** Notifies the user of failed installations on any page, as they run in the background. */
export function useFailedTaskNotifier() {
  const { tasks } = injection(kTaskManager)
  const { instances } = injection(kInstances)
  const { notify } = useNotifier()
  const { show } = useDialog('task')
  const getName = useTaskName()

  // Records are reactive, so reading `state` here makes `failed` update when a task fails, even
  // though the list itself is not replaced.
  const hasFailed = ({ path, state }: TaskRecord) => state === TaskState.Failed && path.startsWith('install')
  const failed = computed(() => tasks.value.filter(hasFailed))
  // `filter` returns a new array on every update, so records are compared by identity to announce
  // each failure once. Failures present at the start are not announced, as the watcher does not
  // run immediately.
  watch(failed, (tasks, before) => {
    for (const task of tasks.filter((task) => !before.includes(task))) {
      const { path, param, message } = task
      const game = instances.value.find((instance) => instance.path === param.instance)?.name
      const title = [game, getName(path, param)].filter(Boolean).join(' • ')
      const topic = `${path} ${param.instance}`
      // The check runs when it is called, not now. With the list [retry, failure], it searches
      // only the part before the failure and finds the retry.
      notify({ level: 'error', title, error: message, more: show, topic, isOutdated: () => isTriedAgain(task) })
    }
  })

  /** Whether the user has started a failed installation again. The newest tasks come first. */
  const isTriedAgain = (failure: TaskRecord) =>
    tasks.value.slice(0, tasks.value.indexOf(failure)).some(({ path, param }) => path === failure.path && param.instance === failure.param.instance)
}
