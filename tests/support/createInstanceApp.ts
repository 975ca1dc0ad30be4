/*
 * Sets up a test app whose paths all lie in one temporary folder, creates an instance in it
 * through the real `InstanceService`, and then fills the instance's folder with the files that the
 * test gave. Tasks are recorded from before the service exists, and the result extends that of
 * `createTestApp`.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { LauncherApp } from '#runtime/core/LauncherApp'
import { ImageStorage } from '#runtime/core/media/ImageStorage'
import { kGameDataPath } from '#runtime/core/registry/keys'
import { ServiceStateManager } from '#runtime/core/state/ServiceStateManager'
import type { BaseTask } from '#runtime/core/tasks/BaseTask'
import { kTasks } from '#runtime/core/tasks/keys'
import { pluginTasks } from '#runtime/core/tasks/pluginTasks'
import { InstanceService } from '#runtime/instances/InstanceService'
import { createTestApp } from './createTestApp.ts'
import { createTestFolder } from './folders.ts'

/** Writes files for a test, with paths relative to `root`, and creates their folders. */
export function writeFiles(root: string, files: Record<string, string | Buffer>) {
  for (const [name, content] of Object.entries(files)) {
    // The name may contain folders: for `config/a/b.txt`, this creates `config/a` in `root`. With
    // `recursive`, a folder that already exists is no error.
    mkdirSync(dirname(join(root, name)), { recursive: true })
    writeFileSync(join(root, name), content)
  }
}

/** Creates an application with one instance, for tests of services that work in instance folders. */
export async function createInstanceApp(files: Record<string, string | Buffer> = {}) {
  const root = createTestFolder()
  const testApp = createTestApp()
  const { app } = testApp
  // `satisfies` makes the type check fail if a key is not part of `LauncherApp`, but leaves the
  // values unchecked.
  Object.assign(app, {
    appDataPath: join(root, 'data'),
    host: { getLocale: () => 'pt-BR', findUserFolder: async (name: string) => join(root, name) },
  } satisfies Partial<Record<keyof LauncherApp, unknown>>)
  const getPath = (...parts: string[]) => join(root, 'games', ...parts)
  app.registry
    .register(kGameDataPath, getPath)
    .register(ServiceStateManager, new ServiceStateManager(app))
    .register(ImageStorage, new ImageStorage(join(root, 'images')))
  pluginTasks(app)
  /** All tasks that services have submitted, without their subtasks. */
  const tasks: BaseTask[] = []
  const { emitter } = await app.registry.get(kTasks)
  // A task with a parent is skipped, so a group with three steps adds one entry.
  emitter.on('start', (_tree, task) => void (task.parent || tasks.push(task)))
  const instances = await app.registry.getOrCreate(InstanceService)
  const path = await instances.createInstance({ name: 'Pack', runtime: { minecraft: '1.21.8' } })
  // Written after the instance was created, so a file given by the test replaces one of the same
  // name.
  writeFiles(path, files)
  return { ...testApp, root, getPath, instances, path, tasks }
}
