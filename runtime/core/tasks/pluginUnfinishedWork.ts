import { join } from 'node:path'
import type { WorkName } from '#shared/tasks/WorkName'
import { removeTemporaryFiles } from '../../files/temporaryFiles.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import type { LauncherApp } from '../LauncherApp.ts'
import { kSettings } from '../registry/keys.ts'
import type { BaseTask } from './BaseTask.ts'
import type { FileUse } from './FileUse.ts'
import { kTasks } from './keys.ts'

/** A task that was running when the launcher was killed. */
interface BegunWork extends WorkName, Omit<FileUse, 'reads'> {}

/** Stores which tasks are working on the user's files. After a kill, the next start deletes their incomplete files and tells the user. */
export async function pluginUnfinishedWork(app: LauncherApp) {
  const file = join(app.appDataPath, 'unfinished-work.json')
  const logger = app.getLogger('UnfinishedWork')
  const startTime = Date.now()
  const left = ((await tryReadJson(file)) ?? []) as BegunWork[]
  const { emitter } = await app.registry.get(kTasks)

  const begun = new Map<string, BegunWork>()
  let saving: Promise<void> | undefined
  const save = () => (saving = replaceFile(file, JSON.stringify([...begun.values()])).catch(logger.warn))
  // The launcher may quit right after the last task. Without this, the next start would report that task as interrupted.
  app.registryDisposer(() => saving)
  emitter.on('start', (tree, task) => {
    if (task.parent || !task.files) return
    const { reads: _reads, ...files } = task.files
    begun.set(tree, { path: task.path, param: task.param, ...files })
    void save()
  })
  const end = (tree: string, task: BaseTask) => void (!task.parent && begun.delete(tree) && save())
  for (const event of ['success', 'cancel', 'fail'] as const) emitter.on(event, end)

  if (left.length === 0) return
  await save()
  for (const path of left.flatMap(({ changes = [], adds = [] }) => [...changes, ...adds])) await removeTemporaryFiles(path, startTime).catch(logger.warn)
  const settings = await app.registry.get(kSettings)
  settings.unfinishedWorkSet(left.filter(({ isTakenUp }) => !isTakenUp).map(({ path, param }) => ({ path, param })))
}
