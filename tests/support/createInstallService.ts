/*
 * Runs the launcher's install, version and diagnosis services against a simulated network, in a
 * folder made for the test. `createInstallService` fills the registry of a test app with their
 * dependencies, some real and some replaced, and then lets the registry build the services. `play`
 * takes that result, completes an installed version and runs it as a process. Submitted tasks
 * collect in a variable of the module, whose titles a hook checks after each test.
 */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { fetch as send } from 'undici'
import { afterEach, expect } from 'vitest'
import { kGameDataPath, kSettings } from '#runtime/core/registry/keys'
import { ServiceStateManager } from '#runtime/core/state/ServiceStateManager'
import type { BaseTask } from '#runtime/core/tasks/BaseTask'
import { kTaskExecutor } from '#runtime/core/tasks/keys'
import { DiagnoseService } from '#runtime/game/diagnose/DiagnoseService'
import { InstallService } from '#runtime/game/install/InstallService'
import { JavaService } from '#runtime/game/java/JavaService'
import { generateArguments } from '#runtime/game/launch/generateArguments'
import { checksum } from '#runtime/files/checksum'
import { MinecraftFolder } from '#runtime/game/versions/MinecraftFolder'
import { VersionService } from '#runtime/game/versions/VersionService'
import { GFW, kGFW } from '#runtime/network/GFW'
import { kDownloadOptions } from '#runtime/network/keys'
import { kResourceWorker } from '#runtime/resources/ResourceWorker'
import { Settings } from '#shared/state/Settings'
import { readGameReport, type GameReport } from '#tests/world/game/buildGame'
import type { World } from '#tests/world/World'
import { createTestApp } from './createTestApp.ts'
import { findUntitledTasks } from './findUntitledTasks.ts'
import { createTestFolder } from './folders.ts'

/**
 * Each call of `createInstallService` puts a new array here, and the executor pushes to whichever
 * is current. After a second call in one test, tasks of both services land in the second array.
 */
let tasks: BaseTask[] = []
// `splice(0)` empties the array in place, so the `tasks` that the test received are gone after
// this check too.
afterEach(() => expect(findUntitledTasks(tasks.splice(0))).toEqual([]))

/** Creates an `InstallService` for tests, with an empty game data folder and the test internet. */
export async function createInstallService(world: World, settings: Partial<Settings> = {}) {
  const root = join(createTestFolder(), 'games')
  const { dispatcher } = world
  tasks = []
  world.requests.length = 0
  const { app, logger } = createTestApp()
  // `dispatcher` comes after the caller's options, so it replaces any dispatcher given there and
  // the request stays in the test's world.
  app.fetch = ((url: string, options: object) => send(url, { ...options, dispatcher })) as unknown as typeof fetch
  // `getJavaState` reports this same array, which the test also receives, so a test can change the
  // known Java versions later.
  const javas = [{ path: 'java', version: '17.0.8', majorVersion: 17, valid: true }]
  app.registry
    .register(kGameDataPath, (...parts) => join(root, ...parts))
    .register(ServiceStateManager, new ServiceStateManager(app))
    .register(kGFW, new GFW(async () => 'global'))
    .register(kSettings, Object.assign(new Settings(), { apiSets: [], ...settings }) as never)
    .register(kDownloadOptions, { dispatcher })
    .register(kResourceWorker, { checksum } as never)
    .register(JavaService, { getJavaState: async () => ({ all: javas }) } as never)
    .register(kTaskExecutor, (task) => {
      // Recorded before it starts, so that the title of a task that fails is checked too.
      tasks.push(task)
      return task.startAndWait()
    })
  return {
    app,
    root,
    folder: new MinecraftFolder(root),
    service: await app.registry.getOrCreate(InstallService),
    versions: await app.registry.getOrCreate(VersionService),
    diagnosis: await app.registry.getOrCreate(DiagnoseService),
    /** All tasks that the services have submitted so far. */
    tasks,
    javas,
    logger,
  }
}

/** Starts an installed version, and returns the report of the stand-in game about its start. */
export async function play({ service, versions, root }: Awaited<ReturnType<typeof createInstallService>>, id: string): Promise<GameReport> {
  await service.installDependencies(id)
  const version = await versions.resolveLocalVersion(id)
  const [java, ...args] = await generateArguments({ javaPath: 'java', gamePath: root, resourcePath: root, version, extraJVMArgs: [] })
  // `execFile` rejects when the program cannot start or its exit code is not 0, so `play` then
  // fails before any report is read.
  return readGameReport((await promisify(execFile)(java!, args)).stdout)
}
