/*
 * Checks on real temporary folders how the launcher finds, moves, recognises and suggests the
 * folder with the game data. Most tests write the files `root` and `root-moving` as a former start
 * would have left them, call `findGameDataFolder`, and then compare the folders and files on disk.
 * The command line is part of the input, so tests add `--migrate` to `process.argv`. Moves run
 * within one disk and, where the machine has a second one, between disks, as entries are renamed
 * in the first case and copied in the second. The last tests cover the drives for the setup page.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { link, mkdir, readdir, readFile, readlink, rename, stat, statfs, symlink, utimes, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import type { Drive } from '#shared/setup/gameDataFolder'
import type { SharedState } from '#shared/state/StateClass'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { canLink, canLinkFolders, hasOtherDisk, hasPowerShell, hasShell, isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createFolderOnOtherDisk, createTestFolder } from '#tests/support/folders'
import { listEntries } from '#tests/support/listFiles'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { getLinkTarget, isHardLinked, linkDirectory } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { findMoved } from '../../files/movedGames.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { isValidPathName, validateDirectory } from '../../files/validateDirectory.ts'
import type { LauncherAppController } from '../../windows/LauncherAppController.ts'
import { findGameDataFolder } from './findGameDataFolder.ts'
import { getDiskInfo, parseDriveTable, parsePowerShellDrives } from './getDiskInfo.ts'
import { rememberGames, updateStoredPaths } from './knownGames.ts'
import { findProblem } from './missingGames.ts'
import { findFitDrives, getProposedPath } from './pluginSetup.ts'

// With `spy`, the real function still runs, but a test can replace it to simulate a copy that
// cannot be deleted.
vi.mock(import('../../files/removeFolder.ts'), { spy: true })

/**
 * `handleMigrateRoot` reads `process.argv` directly. Without the reset after each test, a
 * `--migrate` of one test would start a move in the next.
 */
const argv = [...process.argv]
afterEach(() => void (process.argv = [...argv]))

/** Creates an app with its own data folder, which contains `root` as the path of the game data folder. */
async function createApp(root?: string) {
  // Without `root`, the file is not created, so `readRoot` fails with ENOENT, which counts as the
  // first start.
  const folder = createTestFolder()
  if (root !== undefined) await writeFile(join(folder, 'root'), root)
  const test = createTestApp()
  // `startMigrate` has to return a promise, as `handleMigrateRoot` calls `catch` on its result.
  // Both functions are also put on `app.controller`, so that one object can be passed as either
  // controller.
  const controller = { startMigrate: vi.fn(async () => {}), endMigrate: vi.fn() }
  Object.assign(test.app, { appDataPath: folder, logger: test.logger })
  Object.assign(test.app.controller, controller)
  const readRoot = () => readFile(join(folder, 'root'), 'utf8')
  return { ...test, controller, readRoot }
}

async function makeGameData() {
  // The data contains what is easily lost in a move: an old modification time, a hard link between
  // two entries that move separately, and a symbolic link with an absolute path into the old
  // folder. `temp` is not among the names that move, so it has to stay behind.
  const source = createTestFolder()
  for (const name of ['instances/one/saves', 'saves/world', 'versions', 'temp']) await mkdir(join(source, name), { recursive: true })
  await writeFile(join(source, 'saves/world/level.dat'), 'level')
  // `utimes` takes seconds, while `mtimeMs` is in milliseconds: 1000 here is read back as
  // 1,000,000.
  await utimes(join(source, 'saves/world/level.dat'), 1000, 1000)
  await writeFile(join(source, 'options.txt'), 'options')
  await link(join(source, 'options.txt'), join(source, 'instances/one/options.txt'))
  if (canLink) await symlink(join(source, 'saves/world'), join(source, 'instances/one/saves/world'))
  return source
}

/**
 * The boolean tells whether the move stays within one disk. The folders are given as functions, so
 * that each test creates its own when it runs.
 */
const disks: [string, boolean, () => string][] = [['the same disk', true, createTestFolder]]
if (hasOtherDisk) disks.push(['another disk', false, createFolderOnOtherDisk])

test.each(disks)('the game data moves to %s with its links and times', async (_disk, isSame, createFolder) => {
  const source = await makeGameData()
  // Neither `new` nor `place` exists yet, so the move has to create both.
  const destination = join(createFolder(), 'new', 'place')
  process.argv.push('--migrate', destination)
  // The line break at the end must not become part of the path; `readRoot` trims it.
  const { app, controller, readRoot, openWindow } = await createApp(`${source}\n`)
  // The window is opened before the move starts, as it records the progress events that are
  // broadcast from then on.
  const window = openWindow()
  const isFirstStart = createPromiseSignal<boolean>()
  expect(await findGameDataFolder(app, app.controller as LauncherAppController, isFirstStart)).toBe(destination)
  expect([await isFirstStart, await readRoot()]).toEqual([false, destination])

  // `games-id` comes from `markMovedGames`, which writes it after the entries have moved.
  expect((await readdir(destination)).sort()).toEqual(['games-id', 'instances', 'options.txt', 'saves', 'versions'])
  expect(await isHardLinked(join(destination, 'options.txt'), join(destination, 'instances/one/options.txt'))).toBe(true)
  // Reads the former path from `games-id` and passes it to `setGameFolders`. `findMoved` can then
  // translate paths below the old folder; one without a counterpart in the new folder comes back
  // unchanged.
  await updateStoredPaths(app, destination)
  expect(await findMoved(join(source, 'instances/one'))).toBe(join(destination, 'instances/one'))
  expect(await findMoved(join(source, 'gone'))).toBe(join(source, 'gone'))
  if (canLink) expect(await readlink(join(destination, 'instances/one/saves/world'))).toBe(join(destination, 'saves/world'))
  expect((await stat(join(destination, 'saves/world/level.dat'))).mtimeMs).toBe(1_000_000)
  // Renamed entries are gone from the old folder, while after a move between disks the originals
  // are still there.
  expect((await readdir(source)).sort()).toEqual(isSame ? ['temp'] : ['instances', 'options.txt', 'saves', 'temp', 'versions'])

  expect(controller.endMigrate).toHaveBeenCalledWith({ from: source, to: destination })
  // Four entries move, and each sends its progress before and after its own move, so the inner
  // numbers come twice: 0, 1, 1, 2, 2, 3, 3, 4. Writing the id is a step too, but sends nothing.
  const steps = window.pushes.map(([, { payload }]: any) => [payload.progress, payload.total])
  expect(steps).toEqual([0, 1, 1, 2, 2, 3, 3, 4].map((progress) => [progress, 4]))
})

/** Makes the last step of a move fail: the file with the game data path cannot be written. */
function failAtTheEnd({ controller, appDataPath }: LauncherApp) {
  // The first broadcast comes after `root` has been read, so the move starts normally. A folder
  // that is not empty then stands in the place of the file, and `writeRoot` fails when the entries
  // and the id have already been moved or written.
  vi.spyOn(controller, 'broadcast').mockImplementation(() => {
    rmSync(join(appDataPath, 'root'), { recursive: true })
    mkdirSync(join(appDataPath, 'root', 'in the way'), { recursive: true })
  })
}

test.each(disks)('a move to %s that fails leaves everything where it was', async (_disk, _isSame, createFolder) => {
  const source = await makeGameData()
  const before = listEntries(source)
  const destination = createFolder()
  process.argv.push('--migrate', destination)
  const { app, controller } = await createApp(source)
  failAtTheEnd(app)
  expect(await findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())).toBe(source)
  expect(listEntries(source)).toEqual(before)
  // Even `games-id` is gone, as writing it is a step with its own undo.
  expect(await readdir(destination)).toEqual([])
  expect(controller.endMigrate).toHaveBeenCalledWith(undefined)
})

test.runIf(hasOtherDisk)('after a failed move the player goes on in the old folder for good, also if its copies stay', async () => {
  const [source, destination] = [await makeGameData(), createFolderOnOtherDisk()]
  const { app } = await createApp(source)
  const find = () => findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())
  process.argv.push('--migrate', destination)
  failAtTheEnd(app)
  // The copy of `instances` reports an error, and for other paths the replacement does nothing, so
  // the rollback leaves copies behind.
  vi.mocked(removeFolder).mockImplementation(async (path) => {
    if (path === join(destination, 'instances')) throw Object.assign(new Error('Read-only file system'), { code: 'EROFS' })
  })
  expect(await find()).toBe(source)
  expect(await readdir(destination)).toContain('instances')

  // The second start has no `--migrate`. If `root-moving` still existed, it alone would continue
  // the move with these outdated copies. It was deleted because no original was missing in the old
  // folder.
  process.argv = [...argv]
  // `failAtTheEnd` has left a folder in the place of `root`, which must go before the file can be
  // written again.
  rmSync(join(app.appDataPath, 'root'), { recursive: true })
  await writeFile(join(app.appDataPath, 'root'), source)
  vi.mocked(removeFolder).mockReset()
  expect(await find()).toBe(source)
})

test('a move stops before it begins when the new place holds such data already', async () => {
  const source = await makeGameData()
  const destination = await makeGameData()
  process.argv.push('--migrate', destination)
  const { app, readRoot, openWindow } = await createApp(source)
  const window = openWindow()
  expect(await findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())).toBe(source)
  expect(await readRoot()).toBe(source)
  // The conflict is found before `writeMove` and before the first entry moves, so the window gets
  // the error and no progress.
  expect(window.pushes).toEqual([['migration-event', expect.objectContaining({ event: 'error' })]])
})

test.each(disks)('a move to %s that the end of the program has cut off goes on at the next start', async (_disk, isSame, createFolder) => {
  const source = await makeGameData()
  const destination = createFolder()
  const { app, readRoot } = await createApp(source)
  // This file is enough to continue the move: its path takes precedence over the command line,
  // which has no `--migrate` here.
  await writeFile(join(app.appDataPath, 'root-moving'), destination)
  await mkdir(join(destination, 'instances/one/saves'), { recursive: true })
  // Within one disk, a moved entry no longer exists in the old folder. Between disks, the original
  // is still there next to its copy.
  if (isSame) rmSync(join(source, 'instances'), { recursive: true })
  // This name is not one that moves with the game data, so `saves` still counts as not moved and
  // is taken from the old folder.
  await mkdir(join(destination, '.moving-saves/world'), { recursive: true })

  const find = () => findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())
  expect([await find(), await readRoot()]).toEqual([destination, destination])
  const all = ['games-id', 'instances', 'options.txt', 'saves', 'versions']
  expect((await readdir(destination)).filter((name) => !name.startsWith('.')).sort()).toEqual(all)
  expect(await readFile(join(destination, 'saves/world/level.dat'), 'utf8')).toBe('level')
  // `root-moving` has to be gone, or the next start would try to continue a finished move.
  expect(await readdir(app.appDataPath)).toEqual(['root'])
})

test('when a move that goes on fails, what had moved before goes back too', async () => {
  const [source, destination] = [await makeGameData(), createTestFolder()]
  const before = listEntries(source)
  const { app } = await createApp(source)
  await writeFile(join(app.appDataPath, 'root-moving'), destination)
  // Stands for the part that an earlier start had moved. `migrate` finds it in the new folder and
  // adds an undo step for it before it moves the rest.
  await rename(join(source, 'instances'), join(destination, 'instances'))
  failAtTheEnd(app)
  expect(await findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())).toBe(source)
  expect(listEntries(source)).toEqual(before)
})

test('games that could not go back after a failed move are never deleted by the next one', async () => {
  const [source, destination] = [await makeGameData(), createTestFolder()]
  const { app } = await createApp(source)
  await writeFile(join(app.appDataPath, 'root-moving'), destination)
  await rename(join(source, 'instances'), join(destination, 'instances'))
  // The launcher has created this folder again after the interrupted move.
  await mkdir(join(source, 'instances/new'), { recursive: true })
  // `instances` is now in both folders of one disk, with different contents. It must not be taken
  // for a copy: undoing the step with `removeFolder` would delete `one`, which exists nowhere
  // else.
  failAtTheEnd(app)
  await findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())
  // It does not matter which folder holds which entry, only that both still exist.
  expect([...(await readdir(join(source, 'instances'))), ...(await readdir(join(destination, 'instances')))].sort()).toEqual(['new', 'one'])
})

test('the first start waits for the user to choose, and remembers the choice', async () => {
  // At the first start there is no folder to move from, so the option has no effect.
  process.argv.push('--migrate', '/nowhere')
  const { app, readRoot, openWindow } = await createApp()
  const isFirstStart = createPromiseSignal<boolean>()
  const folder = findGameDataFolder(app, app.controller as LauncherAppController, isFirstStart)
  // The signal has to come before the choice: the main window waits for it, and the user chooses
  // in that window. By then the handler for `bootstrap` is registered, so the call below reaches
  // it.
  expect(await isFirstStart).toBe(true)
  expect(await openWindow().connection.invoke('bootstrap', '/games/mine')).toBeUndefined()
  expect(await folder).toBe('/games/mine')
  expect(await readRoot()).toBe('/games/mine')
})

test('an argument without its folder moves nothing', async () => {
  process.argv.push('--migrate')
  const source = await makeGameData()
  const { app, controller } = await createApp(source)
  expect(await findGameDataFolder(app, app.controller as LauncherAppController, createPromiseSignal())).toBe(source)
  expect(controller.startMigrate).not.toHaveBeenCalled()
})

test('while the disk of the games is away, nobody is told of a folder, and nothing is made in its place', async () => {
  const disk = createTestFolder()
  // The path is stored, but the folder `games` does not exist yet.
  const { app, openWindow, readRoot } = await createApp(join(disk, 'games'))
  const settings = new Settings()
  app.registry.register(kSettings, settings as SharedState<Settings>)
  const isFirstStart = createPromiseSignal<boolean>()
  const find = () => findGameDataFolder(app, app.controller as LauncherAppController, isFirstStart)
  const { invoke } = openWindow().connection

  const found = vi.fn()
  const search = find().then(found)
  expect(await isFirstStart).toBe(false)
  await vi.waitFor(() => expect(settings.invalidGameDataPath).toBe('missing'))
  // An empty choice means that the user asks to look again for the stored folder.
  await invoke('bootstrap', '')
  // The check must not create the folder it looks for. `findProblem` reads the folder first and
  // fails there, before it would create `temp`.
  expect([await readdir(disk), found.mock.calls]).toEqual([[], []])
  // An empty `instances` is enough here, as no id was ever stored for this folder and so none can
  // be lost.
  await mkdir(join(disk, 'games/instances'), { recursive: true })
  await invoke('bootstrap', '')
  await search
  expect(found).toHaveBeenCalledWith(join(disk, 'games'))
  expect(settings.invalidGameDataPath).toBeUndefined()

  // This is what the mount point of a missing disk looks like.
  rmSync(join(disk, 'games'), { recursive: true })
  mkdirSync(join(disk, 'games'))
  const other = find()
  await vi.waitFor(() => expect(settings.invalidGameDataPath).toBe('missing'))
  // `disk` contains the game data folder, but is not one itself.
  expect(await invoke('bootstrap', disk)).toBe('exists')
  // With an `instance.json` in it, the folder passes `holdsGames`, so it would be accepted even if
  // `validateDirectory` answered 'exists'.
  await mkdir(join(disk, 'backup/instances/one'), { recursive: true })
  await writeFile(join(disk, 'backup/instances/one/instance.json'), '{}')
  expect(await invoke('bootstrap', join(disk, 'backup'))).toBeUndefined()
  expect([await other, await readRoot()]).toEqual([join(disk, 'backup'), join(disk, 'backup')])
})

test('the games are known again, and nothing takes their place while their disk is away', async () => {
  const disk = createTestFolder()
  const games = join(disk, 'games')
  await mkdir(join(games, 'instances'), { recursive: true })
  const { app } = await createApp(games)
  const settings = new Settings()
  app.registry.register(kSettings, settings as SharedState<Settings>)
  expect(await findProblem(app, games)).toBeUndefined()
  // Stores the id in the folder and among the launcher's own files, guards the folder, and starts
  // the check that repeats every 3 seconds.
  await rememberGames(app, games)
  await makeFolder(join(games, 'instances/one'))

  await rename(games, join(disk, 'away'))
  // The setting changes at the next check, up to 3 seconds later, so the usual short timeout could
  // be too small.
  await vi.waitFor(() => expect(settings.invalidGameDataPath).toBe('missing'), 10_000)
  await mkdir(games)
  await expect(makeFolder(join(games, 'instances/two'))).rejects.toThrow('Is its disk connected?')
  await expect(replaceFile(join(games, 'options.txt'), '')).rejects.toThrow('Is its disk connected?')
  expect([await readdir(games), settings.invalidGameDataPath]).toEqual([[], 'missing'])
  // The folder is no longer empty, so only the lost id shows that these are not the games.
  await writeFile(join(games, 'from another program'), '')
  expect(await findProblem(app, games)).toBe('missing')

  rmSync(games, { recursive: true })
  await rename(join(disk, 'away'), games)
  // `games-id` is back with the folder. The guard was given the same `look` that updates the
  // setting, so the test does not wait for the next regular check.
  await makeFolder(join(games, 'instances/two'))
  expect([await findProblem(app, games), settings.invalidGameDataPath]).toEqual([undefined, undefined])
})

// The columns are the only file in the folder, the result at the start, and the result when the
// user says that the games are back. An id of another machine is accepted, as `hasLostId` only
// asks whether there is one. Without an id, the user's word counts if there is an instance or a
// version, but a log file proves neither.
test.each([
  ['games-id', undefined, undefined],
  ['instances/one/instance.json', 'missing', undefined],
  ['versions/1.0/1.0.json', 'missing', undefined],
  ['instances/one/logs/latest.log', 'missing', 'missing'],
])('another folder in the place of the games, with %s: at the start %s, and when the user asks %s', async (file, atStart, whenAsked) => {
  const games = createTestFolder()
  const { app } = await createApp(games)
  // The launcher remembers an id for this very path. Without this entry, `hasLostId` would return
  // false in each case.
  await writeFile(join(app.appDataPath, 'known-games.json'), JSON.stringify({ folder: games, id: 'of this machine' }))
  await mkdir(dirname(join(games, file)), { recursive: true })
  await writeFile(join(games, file), 'of the old machine')
  expect([await findProblem(app, games), await findProblem(app, games, true)]).toEqual([atStart, whenAsked])
})

test.runIf(canLinkFolders).each(['this', 'another'])('games that were moved by hand on %s machine find their worlds', async (machine) => {
  const disk = createTestFolder()
  const [old, games, away] = ['old', 'games', 'away/mods'].map((name) => join(disk, name))
  // Maps links below `instances` to their targets in the game data folder. They cover a whole
  // `saves` folder, a single world, and a target that is itself inside an instance.
  const links = { 'all/saves': 'saves', 'one/saves/shared': 'saves/shared', 'one/server/world': 'instances/one/saves/own' }
  for (const name of ['mods', 'saves/own', 'saves/shared', 'instances/all', 'instances/one/saves/own', 'instances/one/server']) {
    await mkdir(join(old, name), { recursive: true })
  }
  for (const [link, target] of Object.entries(links)) await linkDirectory(join(old, target), join(old, 'instances', link))
  // This link leads out of the game data folder and must stay as it is, although its path ends in
  // `mods`, a name that also exists among the games.
  await linkDirectory(away, join(old, 'instances/one/mods'))
  const { app } = await createApp(old)
  app.registry.register(kSettings, new Settings() as SharedState<Settings>)
  // On this machine, `old` gets a file with its own path, from which `updateStoredPaths` learns
  // the former place. In the other case a different folder is marked, so the former path is
  // unknown and `repointLinks` has to manage without it.
  await rememberGames(app, machine === 'this' ? old : createTestFolder())
  // From here on `old` does not exist, so a link that still named it would lead nowhere.
  await rename(old, games)

  await updateStoredPaths(app, games)
  for (const [link, target] of Object.entries(links)) expect(await getLinkTarget(join(games, 'instances', link))).toBe(join(games, target))
  expect(await getLinkTarget(join(games, 'instances/one/mods'))).toBe(away)
})

test('a folder can hold the game data when it is free, new, or was used before', async () => {
  const root = createTestFolder()
  const { platform } = createTestApp().app
  const check = (path: string, skipCharCheck?: boolean) => validateDirectory(platform, join(root, path), skipCharCheck)
  await mkdir(join(root, 'empty'))
  await mkdir(join(root, 'other', 'thing'), { recursive: true })
  // These three folders together make `used` pass as a former game data folder, while `other`,
  // with an unknown entry, is refused.
  for (const name of ['versions', 'libraries', 'instances']) await mkdir(join(root, 'used', name), { recursive: true })
  await writeFile(join(root, 'file'), '')
  // These files remain in a former game data folder.
  await mkdir(join(root, 'left', 'temp'), { recursive: true })
  await writeFile(join(root, 'left', 'games-id'), '')

  for (const path of ['empty', 'used', 'left', 'new/folder']) expect(await check(path)).toBeUndefined()
  // Checking `new/folder` leaves the parent folder behind, but not the folder itself.
  expect(await readdir(join(root, 'new'))).toEqual([])
  expect(await check('other')).toBe('exists')
  expect(await check('file')).toBe('nondictionary')
  expect(await check('file/below')).toBe('bad')
  // Letters outside the accepted characters are refused, unless the caller skips that check.
  expect(await check('игры')).toBe('invalidchar')
  expect(await check('игры', true)).toBeUndefined()
  expect(await validateDirectory(platform, '/')).toBe('bad')
  // The path is next to the running program, where games must not be stored.
  expect(await validateDirectory(platform, join(process.execPath, '..', 'games'))).toBe('bad')
})

test('the setup page gets a folder for each drive', () => {
  const [system, other] = isWindows ? ['C:', 'D:'] : ['/', '/media/disk']
  const home = join(system, '/home/me/.minecraftx')
  // The default folder is kept on its own drive, and the other drive gets a folder of the same
  // name at its root. The third case is on the right drive, but its path contains characters that
  // are not accepted, so it also falls back to the root.
  expect(getProposedPath(system, home)).toBe(home)
  expect(getProposedPath(other, home)).toBe(join(other, '/.minecraftx'))
  expect(getProposedPath(system, join(system, '/home/мой/.minecraftx'))).toBe(join(system, '/.minecraftx'))
  expect(isValidPathName('C:\\Games (1)\\{a}~`;=+&^%$#@!,[]\'"-_.')).toBe(true)
  expect(isValidPathName('a*b')).toBe(false)

  const output = '[{"Name":"C","Used":1,"Free":2}]'
  expect(parsePowerShellDrives(output)).toEqual([{ filesystem: 'NTFS', blocks: 0, used: 1, available: 2, capacity: 3, mounted: 'C:' }])
  // Without the brackets, the output is a single object, as PowerShell prints it for one drive if
  // the query does not force a list. That gives no drives instead of an error.
  expect(parsePowerShellDrives(output.slice(1, -1))).toEqual([])
})

test('only drives that can take the games are offered', async () => {
  const root = createTestFolder()
  await mkdir(join(root, 'disk'))
  await writeFile(join(root, 'file'), '')
  // The numbers are free space in GiB, and a drive needs more than 1. `full` is dropped for its
  // lack of space, and `file` because no folder can be created below a file.
  const drives = [
    ['file', 2],
    ['full', 0],
    ['disk', 2],
  ].map(([name, room]) => ({ mounted: join(root, `${name}`), available: Number(room) * 2 ** 30 }) as Drive)
  const selectedPath = join(root, 'disk/.minecraftx')
  expect(await findFitDrives(drives, '/home/jörg/.minecraftx', { os: 'linux' } as never)).toEqual([{ ...drives[2], selectedPath }])
  // `full` does not exist on disk, and must not appear: drives without enough room are sorted out
  // before their folder is checked.
  expect(await readdir(root)).toEqual(['disk', 'file'])
})

test('a drive is found whatever its name', () => {
  // The name `//alex@nas/Films 2 3` ends in numbers. The pattern first tries the shortest name,
  // with 2, 3 and 100 as sizes, but then finds 40 where a percentage must follow. It extends the
  // name until 100, 40, 60 and 40% fit. The header and the line with dashes have no numbers to
  // match, and the last two lines are dropped by `isForUserFiles`.
  const table = `Filesystem              1024-blocks      Used Available Capacity Mounted on
/dev/disk3s1s1            971350180  10281124 518215524       2%    /
/dev/sdb1                       100       110       -10     100% /media/alex/My Passport
//alex@nas/Films 2 3            100        40        60      40% /Volumes/Films  50% done
map auto_home                     0         0         0     100%    /System/Volumes/Data/home
overlay                           -         -         -       -  /somewhere
tmpfs                           100         0       100       0% /run/user/1000
/dev/sda1                       100        20        80      20% /boot/efi
`
  // Dividing by 1024 turns the bytes back into the blocks of the table. A negative value is valid,
  // as `df` reports it when reserved space is in use.
  expect(parseDriveTable(table).map(({ mounted, used, available }) => [mounted, used / 1024, available / 1024])).toEqual([
    ['/', 10281124, 518215524],
    ['/media/alex/My Passport', 110, -10],
    ['/Volumes/Films  50% done', 40, 60],
    ['/System/Volumes/Data/home', 0, 0],
  ])
})

test.runIf(hasShell || hasPowerShell)('the sizes of drives are in bytes', async () => {
  const drives = await getDiskInfo()
  // With an empty list, the loop below would check nothing and the test would pass.
  expect(drives).not.toEqual([])
  for (const { mounted, available } of drives) {
    // If the sizes were still in blocks of 1024 bytes, a disk with 100 GiB free would be off by
    // almost 100 GiB, far beyond the tolerance of 1 GiB.
    const { bavail, bsize } = await statfs(mounted)
    // Only roughly equal, as other programs write to the disk at the same time.
    expect(Math.abs(available - bavail * bsize)).toBeLessThan(2 ** 30)
  }
})
