/*
 * Checks the links that middlewares make before a launch, on real files below one temporary root.
 * There, `shared` plays the launcher's common folder and `instance` the game directory. Each test
 * sets up both sides, runs the hook or `linkFolder`, and then looks at the disk. Failed links are
 * only logged, so the tests inspect the mocked logger as well. Tests that need symbolic or folder
 * links run only where the system can create them.
 */
import { lstat, mkdir, readdir, readFile, realpath, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { canLink, canLinkFolders } from '#tests/support/conditions'
import { createArchive } from '#tests/support/createArchive'
import { createTestFolder } from '#tests/support/folders'
import { listEntries } from '#tests/support/listFiles'
import type { FindService } from '../../../core/services/findService.ts'
import type { LaunchPayload } from '../LaunchMiddleware.ts'
import { createAssetsLink } from './assetsLink.ts'
import { deadLinks } from './deadLinks.ts'
import { linkFolder } from './linkFolder.ts'
import { createResourcesLink } from './resourcesLink.ts'

const logger = { log: vi.fn(), warn: vi.fn(), error: vi.fn() }

let root: string
const getPath = (...parts: string[]) => join(root, 'shared', ...parts)
const getInstancePath = (...parts: string[]) => join(root, 'instance', ...parts)
const getRequest = () => ({ gameDirectory: getInstancePath() }) as LaunchRequest

beforeEach(async () => {
  // Resolves links in the path of the temporary folder itself. Otherwise, the results of
  // `realpath` in the tests could differ from paths built from `root`.
  root = await realpath(createTestFolder())
  logger.error.mockClear()
})

test.runIf(canLink)('a link takes the place of whatever is there, and real folders are kept', async () => {
  const link = getInstancePath('libraries')
  const check = async () => expect(await realpath(link)).toBe(getPath('libraries'))
  await linkFolder(getPath('libraries'), link, logger)
  await check()
  // A link that was made anew would normally have another inode. The same number shows that a
  // correct link is left alone.
  const { ino } = await lstat(link)
  await linkFolder(getPath('libraries'), link, logger)
  expect((await lstat(link)).ino).toBe(ino)

  await rm(link)
  // This link leads to the wrong folder. It must be replaced without leaving a backup, unlike a
  // real folder.
  await symlink(root, link)
  await linkFolder(getPath('libraries'), link, logger)
  await check()

  // The first real folder is renamed to `libraries.bk`. That name is then taken, so the second
  // gets a timestamp in its name, and neither backup overwrites the other.
  for (const name of ['first', 'second']) {
    await rm(link)
    await mkdir(join(link, name), { recursive: true })
    await linkFolder(getPath('libraries'), link, logger)
    await check()
  }
  expect(await readdir(`${link}.bk`)).toEqual(['first'])
  expect((await readdir(getInstancePath())).filter((name) => /^libraries\d+\.bk$/.test(name))).toHaveLength(1)
  expect(logger.error).not.toHaveBeenCalled()

  // A file cannot contain a link, so creating the parent folder fails. The call must still
  // resolve, and the error is logged with the stage `link`, as nothing was found to replace yet.
  await writeFile(getPath('file'), '')
  await linkFolder(getPath('libraries'), getPath('file/link'), logger)
  expect(logger.error).toHaveBeenCalledWith(expect.objectContaining({ name: 'LaunchLinkError', stage: 'link' }))
})

test.runIf(canLink).each(['world', 'defaultconfigs'])('a server can make its "%s" in place of one that was deleted', async (name) => {
  const folder = getInstancePath('server', name)
  const launch = () => deadLinks.onBeforeLaunch!(getRequest(), { side: 'server' } as LaunchPayload, {})
  await mkdir(getPath(name), { recursive: true })
  await mkdir(getInstancePath('server'), { recursive: true })
  await symlink(getPath(name), folder)
  // The target still exists, so this launch must keep the link.
  await launch()
  expect(await realpath(folder)).toBe(getPath(name))
  await rm(getPath(name), { recursive: true })
  await launch()
  // This would throw if the dead link still lay here, since `mkdir` does not replace a link.
  await mkdir(folder)
})

test.runIf(canLinkFolders)('a server and a very old game find the shared folders of their loader', async () => {
  const { onBeforeLaunch } = createAssetsLink(getPath, logger)
  const fabric = { name: 'net.fabricmc:fabric-loader:0.15.0' }
  // Of the optional settings folders, only this one exists, so only it is linked. `config` appears
  // in the result as well, because it is created when missing.
  await mkdir(getInstancePath('kubejs'), { recursive: true })
  await onBeforeLaunch(getRequest(), { side: 'server', version: { libraries: [fabric] } } as LaunchPayload, {})
  expect((await readdir(getInstancePath('server'))).sort()).toEqual(['.fabric', '.mixin.out', 'config', 'kubejs', 'libraries', 'versions'])
  expect(await realpath(getInstancePath('server/config'))).toBe(getInstancePath('config'))

  // Both versions contain the same Forge library, so only the last entry of `inheritances` decides
  // whether anything is linked. The assets `5` are neither `legacy` nor `pre-`, so no asset index
  // is needed.
  const client = (id: string) =>
    ({
      side: 'client',
      version: {
        assets: '5',
        inheritances: ['forge', id],
        libraries: [
          { name: 'net.minecraftforge:forge:1.4.7-6.6.2', download: { path: 'net/forge.jar' } },
          { name: 'guava', download: { path: 'guava.jar' } },
        ],
      },
    }) as LaunchPayload
  await onBeforeLaunch(getRequest(), client('1.5.2'), {})
  expect(await readdir(getInstancePath())).not.toContain('libraries')
  await writeFile(getPath('libraries/guava.jar'), '')
  await onBeforeLaunch(getRequest(), client('1.4.7'), {})
  expect(await readdir(getInstancePath())).toContain('libraries')
  // The path of `guava.jar` has no slash, so it is copied to `lib`. The path `net/forge.jar` has
  // one and is skipped.
  expect(await readdir(getInstancePath('lib'))).toEqual(['guava.jar'])
})

const version = { minecraftVersion: '1.12.2', inheritances: ['1.12.2'] }

test('the packs that the options name are linked into the instance, and no others', async () => {
  const packs = ['new.zip', 'old.zip', 'sub/pack.zip', 'own.zip', 'unused.zip']
  await mkdir(getPath('resourcepacks/sub'), { recursive: true })
  await mkdir(getPath('shaderpacks'))
  await mkdir(getInstancePath('resourcepacks'), { recursive: true })
  for (const name of packs) await writeFile(getPath('resourcepacks', name), 'shared')
  await writeFile(getPath('shaderpacks/iris.zip'), '')
  await writeFile(getPath('secret'), '')
  // The shared folder has a pack of the same name with other content. The instance's own one must
  // survive.
  await writeFile(getInstancePath('resourcepacks/own.zip'), 'own')

  // Packs are named with or without the prefix `file/`. The built-in and mod entries must create
  // no files, and the last entry points to `shared/secret`, which exists but lies outside the
  // folder for packs.
  const resourcePacks = ['vanilla', 'file/new.zip', 'old.zip', 'file/sub/pack.zip', 'file/own.zip', 'mod/pack', 'mod:pack', 'file/../secret']
  const options = {
    getGameOptions: async () => ({ resourcePacks }),
    isGameOptionsLinked: async () => false,
    editGameSetting: vi.fn(),
    getShaderOptions: async () => ({ shaderPack: '' }),
    getIrisShaderOptions: async () => ({ shaderPack: 'iris.zip' }),
    // Options that cannot be read must not prevent the shader pack of the other mod from being
    // linked.
    getOculusShaderOptions: () => Promise.reject(new Error('unreadable')),
  }
  const { onBeforeLaunch } = createResourcesLink(getPath, (async () => options) as unknown as FindService, logger)
  await onBeforeLaunch(getRequest(), { side: 'client', version } as LaunchPayload, {})
  expect(listEntries(getInstancePath('resourcepacks'))).toEqual(['new.zip', 'old.zip', 'own.zip', 'sub', 'sub/pack.zip'])
  // Two names for one file mean that the pack is a hard link and takes no space twice.
  expect((await stat(getInstancePath('resourcepacks/new.zip'))).nlink).toBe(2)
  expect(await readFile(getInstancePath('resourcepacks/own.zip'), 'utf-8')).toBe('own')
  expect(await readdir(getInstancePath('shaderpacks'))).toEqual(['iris.zip'])
  // Would list `secret` if the entry with `..` had been followed.
  expect(await readdir(getInstancePath())).toEqual(['resourcepacks', 'shaderpacks'])
  expect(logger.error).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ name: 'LinkResourcePackError' }))
})

test('a game has the packs of those that share its settings, and of no others', async () => {
  // `away` fails when asked, `other` has its own settings, and `sharing` has the common ones. The
  // launched instance is in the list too.
  const games = ['away', 'other', 'sharing', 'instance'].map((name) => join(root, name))
  for (const name of ['other', 'sharing']) {
    await mkdir(join(root, name, 'resourcepacks/Unpacked'), { recursive: true })
    // Each file contains the name of its game, so the content later tells where a linked pack came
    // from.
    for (const file of ['Bright.zip', 'Unpacked/pack.mcmeta', 'unused.zip']) await writeFile(join(root, name, 'resourcepacks', file), name)
  }
  // The options name this pack, but only a game with separate settings has it, so it must not
  // appear.
  await writeFile(join(root, 'other/resourcepacks/lone.zip'), '')
  const services = {
    getGameOptions: async () => ({ resourcePacks: ['file/Bright.zip', 'file/Unpacked', 'file/lone.zip'] }),
    isGameOptionsLinked: async (path: string) => {
      // One game that cannot be checked must not stop the search in the others.
      if (path === games[0]) throw new Error('The disk is away')
      return path !== games[1]
    },
    getSharedInstancesState: async () => ({ instances: games.map((path) => ({ path })) }),
    editGameSetting: vi.fn(),
    getShaderOptions: async () => ({}),
    getIrisShaderOptions: async () => ({}),
    getOculusShaderOptions: async () => ({}),
  }
  const { onBeforeLaunch } = createResourcesLink(getPath, (async () => services) as unknown as FindService, logger)
  await onBeforeLaunch(getRequest(), { side: 'client', version } as LaunchPayload, {})
  expect(listEntries(getInstancePath('resourcepacks'))).toEqual(['Bright.zip', 'Unpacked', 'Unpacked/pack.mcmeta'])
  for (const file of ['Bright.zip', 'Unpacked/pack.mcmeta']) expect(await readFile(getInstancePath('resourcepacks', file), 'utf8')).toBe('sharing')
})

test('the game is told to keep the packs that are made for another version of it, and of no others', async () => {
  // The pack formats lie on both sides of 15, which the jar will name later. So one pack is too
  // old, one fits and one is too new.
  const formats = { old: 3, fitting: 15, new: 34 }
  await mkdir(getInstancePath('resourcepacks'), { recursive: true })
  for (const [name, pack_format] of Object.entries(formats)) {
    await writeFile(getInstancePath(`resourcepacks/${name}.zip`), await createArchive({ 'pack.mcmeta': { pack: { pack_format } } }))
  }
  const gameOptions = {
    resourcePacks: ['vanilla', 'mod:pack', ...Object.keys(formats).map((name) => `file/${name}.zip`)],
    incompatibleResourcePacks: ['mod:pack', 'file/fitting.zip'],
  }
  const options = {
    // Returns the same object that `editGameSetting` changes, so each launch sees what the one
    // before has written.
    getGameOptions: async () => gameOptions,
    isGameOptionsLinked: vi.fn(async () => true),
    editGameSetting: vi.fn(async ({ instancePath: _path, ...changes }) => void Object.assign(gameOptions, changes)),
    getShaderOptions: async () => ({}),
    getIrisShaderOptions: async () => ({}),
    getOculusShaderOptions: async () => ({}),
  }
  const { onBeforeLaunch } = createResourcesLink(getPath, (async () => options) as unknown as FindService, logger)
  const launch = () => onBeforeLaunch(getRequest(), { side: 'client', version } as LaunchPayload, {})
  await launch()
  // Before 1.14, the game's jar does not contain the pack format, which the launcher then knows from the version.
  expect(gameOptions.incompatibleResourcePacks).toEqual(['mod:pack', 'file/fitting.zip', 'file/new.zip'])
  await mkdir(getPath('versions/1.12.2'), { recursive: true })
  // From now on, the jar's resource format 15 counts. `fitting` leaves the list and `old` joins
  // it, while `mod:pack` stays, as it is no file whose format could be read.
  await writeFile(getPath('versions/1.12.2/1.12.2.jar'), await createArchive({ 'version.json': { pack_version: { resource: 15, data: 12 } } }))
  await launch()
  expect(gameOptions.incompatibleResourcePacks).toEqual(['mod:pack', 'file/new.zip', 'file/old.zip'])
  await launch()
  // The third launch finds the list already correct and writes nothing.
  expect(options.editGameSetting).toHaveBeenCalledTimes(2)
  expect(options.isGameOptionsLinked, 'looks at other games only for what it lacks').not.toHaveBeenCalled()
})
