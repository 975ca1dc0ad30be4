import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from 'yaml'
import type { BaseTask } from '#runtime/core/tasks/BaseTask'
import { TaskGroup } from '#runtime/core/tasks/TaskGroup'

const texts = parse(readFileSync(join(import.meta.dirname, '../../locales/en.yaml'), 'utf8'))

/**
 * Finds tasks that pages cannot show properly: their text needs arguments that they do not have, or only their parent task has a
 * text. Task trees without any texts are shown by their name, which is allowed.
 */
export function findUntitledTasks(tasks: BaseTask[], isNamed = false): string[] {
  return tasks.flatMap((task) => {
    const entry = task.path.split('.').reduce((group, name) => group?.[name], texts)
    const text: string | undefined = entry?.name ?? entry
    const steps = task instanceof TaskGroup ? findUntitledTasks(task.children, !!text) : []
    const isRight = text ? [...text.matchAll(/\{(\w+)\}/g)].every(([, name]) => task.param[name] !== undefined) : !isNamed
    return isRight ? steps : [`${task.path}: ${text}`, ...steps]
  })
}
