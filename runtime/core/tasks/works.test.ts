/*
 * Tests how tasks that work on files are kept apart, shared, stopped and remembered. Each test
 * builds an app with the task plugin, submits FileWork through the registered executor and asks
 * app.works which paths are in use. Submitting takes effect only after some asynchronous steps, so
 * the tests wait for a visible sign of the running work before they check anything. The last test
 * also starts the plugin for unfinished work several times on one folder, as successive starts of
 * the launcher would.
 */
import { once } from 'node:events'
import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { TaskState } from '#shared/tasks/TaskState'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { canLinkFolders } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { getTemporaryPath } from '../../files/temporaryFiles.ts'
import { kSettings } from '../registry/keys.ts'
import type { FileUse } from './FileUse.ts'
import { FileWork } from './FileWork.ts'
import { kTaskExecutor } from './keys.ts'
import { pluginTasks } from './pluginTasks.ts'
import { pluginUnfinishedWork } from './pluginUnfinishedWork.ts'
import { SignalTask } from './SignalTask.ts'

/**
 * A test that passes the same root twice gets a new app with new tasks on the files of the former
 * one.
 */
async function start(root = createTestFolder()) {
  const { app, disposers } = createTestApp()
  pluginTasks(app)
  const submit = await app.registry.get(kTaskExecutor)
  const gate = createPromiseSignal()
  // The work calls next once before it returns its own name, so it has one point at which a pause
  // or a cancel can take hold.
  const work = (name: string, files: FileUse) =>
    new FileWork(name, {}, files, async (next) => {
      await gate
      await next()
      return name
    })
  return { app, disposers, works: app.works, submit, gate, work, root }
}

test('nobody takes away what is being worked on, and reading is no harm', async () => {
  const { works, submit, gate, work, root } = await start()
  const path = (name: string) => join(root, name)
  const copy = submit(work('copy', { reads: [path('a')], changes: [path('copies/a')], adds: [path('b/saves')] }))
  // Each use is paired with whether it is free while copy runs. A change collides with a use above
  // or below it: a/mods/one.jar lies in a, which is read, and the root holds everything. Two
  // readers get along, and ab only shares its first letter with a. Changing b would take away
  // b/saves, but what is inside a folder that is being added to may be changed.
  const rules: [FileUse, boolean][] = [
    [{ changes: [path('a/mods/one.jar')] }, false],
    [{ changes: [root] }, false],
    [{ reads: [path('copies')] }, false],
    [{ reads: [path('a/saves')] }, true],
    [{ changes: [path('ab'), path('copies/b')] }, true],
    [{ changes: [path('b')] }, false],
    [{ changes: [path('b/saves/world')], reads: [path('b')], adds: [path('b/saves')] }, true],
  ]
  await vi.waitFor(() => expect(works.isEmpty).toBe(false))
  for (const [files, isFree] of rules) {
    const answer = works.assertFree(files)
    await (isFree ? answer : expect(answer).rejects.toMatchObject({ name: 'FilesInUseError', task: { path: 'copy' } }))
  }
  // Asked while copy still reads a, so the promise can settle only once that work has ended.
  const free = works.whenFree({ changes: [path('a')] })
  gate.resolve()
  expect(await copy).toBe('copy')
  await free
  expect(works.isEmpty).toBe(true)
})

test('to find out who works on hundreds of files holds up nobody', async () => {
  const { works, submit, gate, work, root } = await start()
  // The running work and the question have 1000 paths each. Comparing every path with every other
  // would take a million steps, and no name matches, so no early hit can shorten the search.
  const list = (name: string) => Array.from({ length: 500 }, (_, number) => join(root, 'mods', `${name}-${number}.jar`))
  const adding = submit(work('add', { reads: list('usb'), changes: list('new') }))
  await vi.waitFor(() => expect(works.isEmpty).toBe(false))
  const startTime = performance.now()
  await works.assertFree({ reads: list('other'), changes: list('old') })
  expect(performance.now() - startTime).toBeLessThan(3000)
  gate.resolve()
  await adding
})

test.runIf(canLinkFolders)('a world is known by whatever link leads to it', async () => {
  const { works, submit, gate, work, root } = await start()
  await mkdir(join(root, 'shared/world'), { recursive: true })
  for (const game of ['a', 'b']) {
    await mkdir(join(root, game))
    // On Windows, a junction needs no special rights, unlike a symbolic link. Other platforms
    // ignore this argument.
    await symlink(join(root, 'shared'), join(root, game, 'saves'), 'junction')
  }
  const pack = submit(work('pack', { reads: [join(root, 'a/saves/world')] }))
  await vi.waitFor(() => expect(works.isEmpty).toBe(false))
  // The work reads shared/world by way of a/saves. The first path is the same folder reached
  // through another link, the second is the link that the work depends on, and the third holds the
  // real folder.
  for (const path of ['b/saves/world', 'a/saves', 'shared']) await expect(works.assertFree({ changes: [join(root, path)] })).rejects.toThrow()
  // Changing b/saves concerns the link itself and not the folder behind it, and the work does not
  // go through this link.
  await works.assertFree({ changes: [join(root, 'b/saves')] })
  gate.resolve()
  await pack
})

test('a second click shares the work of the first, which rests and ends between two files', async () => {
  const { works, submit, gate, root } = await start()
  const seen: number[] = []
  // Both tasks have the same name, param and files, which lets the second join the first instead
  // of writing each file again.
  const create = () =>
    new FileWork('copy', { name: 'a' }, { reads: [root] }, async (next) => {
      for (const file of [0, 1]) {
        await next()
        seen.push(file)
        await gate
      }
    })
  const clicks = [create(), create()]
  const runs = clicks.map(submit)
  await vi.waitFor(() => expect(seen).toEqual([0]))
  // After this call, the second task has found the real paths of its files, too.
  await works.assertFree({ reads: [root] })
  // Which of the two gets to run is not fixed, so the test looks for it.
  const work = clicks.find(({ isRunning }) => isRunning)!
  await work.pause()
  gate.resolve()
  await new Promise((resolve) => setImmediate(resolve))
  // The work has gone past the gate but is held by its next call of next(), so file 1 is not
  // begun.
  expect(seen).toEqual([0])
  await work.cancel()
  // Both clicks share one work, so its cancellation rejects both promises.
  for (const run of runs) await expect(run).rejects.toMatchObject({ name: 'CancelledError' })
  expect([seen, work.state]).toEqual([[0], TaskState.Cancelled])
})

test('whoever clears up after a cancelled part finds all that it has written', async () => {
  const { submit, root } = await start()
  const seen: string[] = []
  class Part extends SignalTask<void> {
    protected override async work(signal: AbortSignal) {
      await once(signal, 'abort')
      // The part goes on for one more turn after its abort, as real work may that is in the middle
      // of a write.
      await new Promise((resolve) => setImmediate(resolve))
      seen.push('written')
      throw signal.reason
    }
  }
  const part = new Part()
  // The promise of runPart must not settle before the part has really ended. If it rejected at the
  // abort itself, 'cleared up' would come before 'written', and the late file would stay behind.
  const work = new FileWork('import', {}, { adds: [root] }, (_next, runPart) => runPart(part).finally(() => seen.push('cleared up')))
  const run = submit(work)
  await vi.waitFor(() => expect(part.isRunning).toBe(true))
  await Promise.all([expect(run).rejects.toMatchObject({ name: 'CancelledError' }), work.cancel()])
  expect(seen).toEqual(['written', 'cleared up'])
})

test('the end of the program also waits for what is just about to rest', async () => {
  const { works, submit, gate, work, root } = await start()
  const copy = work('copy', { reads: [root] })
  const running = submit(copy)
  await vi.waitFor(() => expect(copy.isRunning).toBe(true))
  // Not awaited, so the pause is still only a request when finish() is called. The work must run
  // to its result all the same, or the end of the program would wait for a resting task.
  void copy.pause()
  const end = works.finish()
  gate.resolve()
  await end
  expect(await running).toBe('copy')
})

test('what a kill has cut off is cleared up and told at the next start', async () => {
  const root = createTestFolder()
  const id = '.5ade38b3-0000-4000-8000-5ade38b35ade'
  // One start of the launcher. The data folder stays the same, so each call reads the list that
  // the former one has left.
  const begin = async () => {
    const run = await start(root)
    const settings = new Settings()
    run.app.registry.register(kSettings, settings as never)
    Object.assign(run.app, { appDataPath: join(root, 'data') })
    await pluginUnfinishedWork(run.app)
    return { ...run, settings }
  }
  const { submit, work } = await begin()
  // Neither of these two is ever finished or cancelled, just as after a kill, so both stay on the
  // list.
  void submit(work('export', { reads: [join(root, 'world')], changes: [join(root, 'out/world.zip'), join(root, 'server')] }))
  void submit(work('delete', { changes: [join(root, 'old')], isTakenUp: true }))
  await mkdir(join(root, 'server/mods'), { recursive: true })
  await mkdir(join(root, 'out'))
  // Of these files, the next start may delete only temporary ones that belong to a recorded
  // change: the first in out, and the one inside the server folder. The file of other.zip has no
  // recorded work, and the last two names of the list lack the ending.
  for (const file of [`out/.world.zip${id}`, `out/.other.zip${id}`, 'out/.world.zip', `server/mods/.a.jar${id}`, 'server/mods/b.jar'])
    await writeFile(join(root, file), '')
  // A temporary file of a temporary file must be found as well.
  await writeFile(getTemporaryPath(getTemporaryPath(join(root, 'out/world.zip'))), '')
  await vi.waitFor(async () => expect(JSON.parse(await readFile(join(root, 'data/unfinished-work.json'), 'utf8'))).toHaveLength(2))

  const { settings, ...next } = await begin()
  // The delete work is marked as taken up, so its files are cleared up but the user is not told
  // about it.
  expect(settings.unfinishedWork).toEqual([{ path: 'export', param: {} }])
  expect(await readdir(join(root, 'out'))).toEqual(['.other.zip' + id, '.world.zip'].sort())
  expect(await readdir(join(root, 'server/mods'))).toEqual(['b.jar'])
  // An empty use of files is still recorded, because only tasks without the files property are
  // skipped.
  const copy = next.submit(next.work('copy', {}))
  await vi.waitFor(async () => expect(await readFile(join(root, 'data/unfinished-work.json'), 'utf8')).toContain('copy'))
  next.gate.resolve()
  await copy
  // The disposers wait for the last save. Without that, the start below could still read copy as
  // unfinished.
  for (const dispose of next.disposers) await dispose()
  expect((await begin()).settings.unfinishedWork).toEqual([])
})
