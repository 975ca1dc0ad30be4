/*
 * Checks how an instance's options, server properties and shared files are read, edited and
 * shared, using real files and comparing their exact text. A test usually builds an instance from
 * a few starting files, calls the services on its path, and then reads the files back or looks at
 * the state that `watch` returned. Files of the instance are found below its own path, while
 * `getPath` leads to the copy that instances share. Several tests depend on the order of their
 * steps, since a later edit works on the text that an earlier one left.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { createInstanceApp } from '#tests/support/createInstanceApp'
import type { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { joinServerLists } from '../formats/nbt/joinServerLists.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { LockKey } from '../game/versions/LockKey.ts'
import { parseGameOptions, setGameOptions } from './gameOptions.ts'
import { InstanceOptionsService } from './InstanceOptionsService.ts'
import { InstanceServerInfoService } from './InstanceServerInfoService.ts'

/**
 * The keys of `files` are paths relative to the instance, as are the names given to `read`. The
 * service comes from the app's registry, so it shares locks and states with the other services of
 * the same app.
 */
async function createInstance(files: Record<string, string> = {}) {
  const testApp = await createInstanceApp(files)
  const service = await testApp.app.registry.getOrCreate(InstanceOptionsService)
  return { ...testApp, service, read: (name: string) => readFileSync(join(testApp.path, name), 'utf8') }
}

// The type follows from the option as well as from its text: `12` becomes a number, but `-100`
// stays a string for a key binding. Lists may have entries without quotes and a trailing comma,
// and a comma inside quotes does not split an entry.
test.each<[line: string, value: unknown]>([
  ['renderDistance:12', 12],
  ['mouseSensitivity:0.5', 0.5],
  ['key_key.attack:-100', '-100'],
  ['fullscreen:false', false],
  ['lastServer:', ''],
  ['tutorialStep:truely', 'truely'],
  ['lastServer:mc.example:25565\r', 'mc.example:25565'],
  ['resourcePacks:[]', []],
  ['resourcePacks:["vanilla","file/a, b.zip","file/Bob\\u0027s.zip"]', ['vanilla', 'file/a, b.zip', "file/Bob's.zip"]],
  ['resourcePacks:[vanilla,"a, b.zip",]', ['vanilla', 'a, b.zip']],
])('the option %s is read as what it means, and the same value is no change', (line, value) => {
  // Around the tested line are one without a colon and one without a name. Both must be skipped
  // without disturbing the options next to them.
  const text = `version:3\n${line}\nno option\n:none`
  const options = parseGameOptions(text)
  expect(options).toEqual({ version: 3, [line.split(':')[0]!]: value })
  // `editGameSetting` writes nothing if there are no changes, so a value that did not survive this
  // round trip would cause needless writes.
  expect(setGameOptions(text, parseGameOptions(text)).changes).toEqual({})
})

test('a new instance starts in the language of the system, unless a mod brings options', async () => {
  const { path, service } = await createInstance()
  // Both calls find no file and try to create it. The flag `wx` lets only one of them succeed, so
  // the language is written once. Both return no options, as the new line is only seen by the next
  // call.
  expect(await Promise.all([service.getGameOptions(path), service.getGameOptions(path)])).toEqual([{}, {}])
  expect(readFileSync(join(path, 'options.txt'), 'utf8')).toBe('lang:pt_BR\n')
  expect(await service.getGameOptions(path)).toEqual({ lang: 'pt_BR' })

  const sharing = await createInstance()
  // Neither side has options yet, so the link leaves an empty file. `getGameOptions` must append
  // to it: creating it with `wx` would fail, and replacing it would cut the link to the shared
  // file that is read below.
  await sharing.service.linkGameOptions(sharing.path)
  await sharing.service.getGameOptions(sharing.path)
  expect(readFileSync(sharing.getPath('options.txt'), 'utf8')).toBe('lang:pt_BR\n')

  const modded = await createInstance({ 'config/yosbr/options.txt': 'key_key.jump:key.keyboard.j\n' })
  expect(await modded.service.getGameOptions(modded.path)).toEqual({ 'key_key.jump': 'key.keyboard.j' })
  expect(existsSync(join(modded.path, 'options.txt'))).toBe(false)
  // The edit also copies the mod's options, as the mod skips them once options.txt exists.
  await modded.service.editGameSetting({ instancePath: modded.path, resourcePacks: ['file/a.zip'] })
  // No `lang` line is added here, because the system's language is only filled in when there is no
  // text to start from, and the mod's options count as such text.
  expect(modded.read('options.txt')).toBe('key_key.jump:key.keyboard.j\nresourcePacks:["file/a.zip"]\n')
})

test('nothing is written into a game whose files still arrive', async () => {
  const { path, service, app, read } = await createInstance()
  // Holding the instance's lock plays the part of a running install. The edit waits for it because
  // `options.txt` does not exist yet.
  const release = await app.mutex.of(LockKey.instance(path)).acquire()
  // Watching reads the options too, but must not create the file as `getGameOptions` would.
  await service.watch(path)
  const edit = service.editGameSetting({ instancePath: path, resourcePacks: ['file/a.zip'] })
  await sleep(50)
  expect(existsSync(join(path, 'options.txt'))).toBe(false)
  // The file arrives before the lock is released, so the edit has to read it after its wait. Text
  // read earlier would lose `fov`.
  writeFileSync(join(path, 'options.txt'), 'fov:0.5\n')
  release()
  await edit
  expect(read('options.txt')).toBe('fov:0.5\nresourcePacks:["file/a.zip"]\n')
})

test('options that would fill the memory are left alone', async () => {
  const { path, service, read } = await createInstance({ 'options.txt': '\n'.repeat(5e6) })
  // The failed read is turned into a single space, which parses to no options but still counts as
  // text, so no language is written to the file.
  expect(await service.getGameOptions(path)).toEqual({})
  // An edit passes the error on instead, before it writes anything. Treating the file as empty
  // would replace everything in it.
  await expect(service.editGameSetting({ instancePath: path, lang: 'de_de' })).rejects.toMatchObject({ name: 'FileTooLargeError' })
  expect(read('options.txt')).toHaveLength(5e6)
})

test('resource packs are always a list', async () => {
  const { path, service, logger } = await createInstance({ 'options.txt': 'resourcePacks:broken' })
  expect(await service.getGameOptions(path)).toEqual({ resourcePacks: [] })
  // `broken` is not JSON, so it is reported with its raw text and replaced by an empty list.
  expect(logger.error).toHaveBeenCalledWith(expect.objectContaining({ name: 'InvalidOptionsResourcePacks', message: 'broken' }))
})

test('the shader pack is found in the options of each shader mod', async () => {
  const { path, service } = await createInstance({
    'optionsshaders.txt': '#Sun\nshaderPack=a.zip\n',
    'config/iris.properties': '#Sun Jan 1\nenableShaders=true\nshaderPack = \\u5149\\=1.zip\n',
  })
  expect(await service.getShaderOptions(path)).toEqual({ shaderPack: 'a.zip' })
  expect(await service.getIrisShaderOptions(path)).toEqual({ enableShaders: 'true', shaderPack: '光=1.zip' })
  expect(await service.getOculusShaderOptions(path)).toEqual({})
  expect(await service.getShaderOptions(join(path, 'nowhere'))).toEqual({ shaderPack: '' })
})

test('an edit changes the lines that it names, and no other', async () => {
  const {
    path: instancePath,
    service,
    read,
  } = await createInstance({
    'options.txt': 'version:4000\nlang:en_us\nkey_key.attack:key.mouse.left\nresourcePacks:["vanilla"]\nfov:0.5',
    'optionsshaders.txt': '#Sun\nshaderPack=a.zip\noldLighting=default\n',
    'config/iris.properties': '#Sun Jan 1\nshaderPack=a.zip\ncolorSpace=\nenableShaders=false\n',
    'server/server.properties': '#Minecraft server properties\nmotd=A\\nB\nurl=a=b\nseed=\n',
  })
  // Only two lines change. `zh-CN` is stored as `zh_cn`, `fov` already has its value, and
  // `missing` has no line in the file and gets none. A missing `resourcePacks` line, in contrast,
  // is appended in other tests.
  await service.editGameSetting({ instancePath, lang: 'zh-CN', fov: 0.5, missing: 1, resourcePacks: ['vanilla', 'file/a, b.zip'] })
  expect(read('options.txt')).toBe('version:4000\nlang:zh_cn\nkey_key.attack:key.mouse.left\nresourcePacks:["vanilla","file/a, b.zip"]\nfov:0.5\n')

  await service.editShaderOptions({ instancePath, shaderPack: 'b=c.zip' })
  expect(read('optionsshaders.txt')).toBe('#Sun\nshaderPack=b=c.zip\noldLighting=default\n')
  await service.editIrisShaderOptions({ instancePath, shaderPack: '光.zip' })
  expect(read('config/iris.properties')).toBe('#Sun Jan 1\nshaderPack=\\u5149.zip\ncolorSpace=\nenableShaders=true\n')
  expect((await service.getIrisShaderOptions(instancePath)).shaderPack).toBe('光.zip')
  // An empty name removes the `shaderPack` line but leaves `enableShaders` as it was.
  await service.editIrisShaderOptions({ instancePath, shaderPack: '' })
  expect(read('config/iris.properties')).toBe('#Sun Jan 1\ncolorSpace=\nenableShaders=true\n')
  await service.editOculusShaderOptions({ instancePath, shaderPack: 'a.zip' })
  expect(read('config/oculus.properties')).toBe('shaderPack=a.zip\nenableShaders=true\n')

  // The line break in `motd` is written as an escape, since a real one would start a new property.
  // `seed` is filled in at its place, and the unknown `max-players` goes to the end.
  await service.setServerProperties(instancePath, { seed: 5, motd: 'C\nD', 'max-players': 8 })
  expect(read('server/server.properties')).toBe('#Minecraft server properties\nmotd=C\\u000aD\nurl=a=b\nseed=5\nmax-players=8\n')
  expect(await service.getServerProperties(instancePath)).toEqual({ motd: 'C\nD', url: 'a=b', seed: '5', 'max-players': '8' })
})

test('a pack takes the places of others, and pages see it at once', async () => {
  const {
    path: instancePath,
    service,
    read,
  } = await createInstance({
    'options.txt': 'resourcePacks:["file/a.zip","vanilla","file/a-1.zip"]\n',
    'config/iris.properties': 'shaderPack=a.zip\n',
    'optionsshaders.txt': 'shaderPack=für 1.zip\n',
    'shaderpacks/für 1.zip.txt': 'SHADOWS=3\n',
  })
  const state = await service.watch(instancePath)
  const files = ['a.zip', 'a-1.zip'].map((name) => join(instancePath, 'resourcepacks', name))
  // Both files map to the same successor. It takes the place of `file/a.zip`, the first one, and
  // the second is dropped so that no pack is listed twice. The shader pack is also called `a.zip`,
  // but belongs to another folder and must stay.
  await service.replacePacks({ instancePath, folder: 'resourcepacks', files, successor: join(instancePath, 'resourcepacks/a-2.zip') })
  expect(state.resourcePacks).toEqual(['file/a-2.zip', 'vanilla'])
  expect(read('config/iris.properties')).toBe('shaderPack=a.zip\n')
  // Plain names work like full paths, as only the last part of each is used. The settings in the
  // `.txt` file named after the shader pack must be found under the new name.
  await service.replacePacks({ instancePath, folder: 'shaderpacks', files: ['für 1.zip'], successor: 'für 2.zip' })
  expect(state.shaderPack).toBe('für 2.zip')
  expect(read('shaderpacks/für 2.zip.txt')).toBe('SHADOWS=3\n')
  await service.replacePacks({ instancePath, folder: 'shaderpacks', files: ['für 2.zip', 'none.zip'], successor: 'für 1.zip' })
  expect(state.shaderPack).toBe('für 1.zip')
})

test('the first options of an instance are all written; those that cannot be read stay as they are', async () => {
  const { path: instancePath, service, read } = await createInstance()
  await service.editGameSetting({ instancePath, fullscreen: true })
  expect(read('options.txt')).toBe('lang:pt_BR\nfullscreen:true\n')
  // The edits start together, but the lock for this path runs them one after another. Each one
  // reads what the previous one wrote, so `fullscreen` survives and the last edit wins.
  await Promise.all(['a', 'b', 'c'].map((pack) => service.editGameSetting({ instancePath, lang: pack, resourcePacks: [pack] })))
  expect(read('options.txt')).toBe('lang:c\nfullscreen:true\nresourcePacks:["c"]\n')

  rmSync(join(instancePath, 'options.txt'))
  // A folder in place of the file exists but cannot be read, so the edit must reject and not start
  // again from empty options.
  mkdirSync(join(instancePath, 'options.txt'))
  await expect(service.editGameSetting({ instancePath, fullscreen: true })).rejects.toThrow('EISDIR')
})

test('options and servers that instances share stay shared when they are edited', async () => {
  const { path, getPath, service, app, read } = await createInstance({ 'options.txt': 'fov:0.25\ngamma:1\n', 'servers.dat': 'mine' })
  const servers = await app.registry.getOrCreate(InstanceServerInfoService)
  await Promise.all([service.linkGameOptions(path), servers.link(path)])
  expect(await Promise.all([service.isGameOptionsLinked(path), servers.isLinked(path)])).toEqual([true, true])

  // The edit has to write into the existing file. Putting a new file in its place would end the
  // hard link, and the shared copy would keep `fov:0.25`.
  await service.editGameSetting({ instancePath: path, fov: 1 })
  expect(readFileSync(getPath('options.txt'), 'utf8')).toBe('fov:1\ngamma:1\n')
  await Promise.all([service.unlinkGameOptions(path), servers.unlink(path)])
  expect(await Promise.all([service.isGameOptionsLinked(path), servers.isLinked(path)])).toEqual([false, false])
  await service.editGameSetting({ instancePath: path, fov: 0 })
  expect([read('options.txt'), readFileSync(getPath('options.txt'), 'utf8')]).toEqual(['fov:0\ngamma:1\n', 'fov:1\ngamma:1\n'])

  // From here on the game counts as running. The link is refused before any file is touched, so
  // the instance keeps its own options.
  app.registry.register(LaunchService, { isParked: async () => true } as unknown as LaunchService)
  await expect(service.linkGameOptions(path)).rejects.toMatchObject({ name: 'InstanceInUseError' })
  expect(await service.isGameOptionsLinked(path)).toBe(false)
})

test('a game that has replaced its list of servers shares it again at its end, if the player still wants that', async () => {
  const cases: [atStart: 'link' | 'unlink', meanwhile: 'link' | 'unlink' | undefined, isShared: boolean][] = [
    ['link', undefined, true],
    ['link', 'unlink', false],
    ['unlink', 'link', true],
    ['unlink', undefined, false],
  ]
  for (const [atStart, meanwhile, isShared] of cases) {
    const { app, path, getPath } = await createInstance({ 'servers.dat': 'mine' })
    const createService = () => new InstanceServerInfoService(app, getPath, {} as ServiceStateManager)
    const service = createService()
    // Each case starts with a shared list, so the shared file holds `mine` even where the player
    // unlinks it before the game starts.
    await service.link(path)
    await service[atStart](path)
    await service.beginGame(path)
    if (meanwhile) await service[meanwhile](path)
    // Removing the file first ends the hard link, as a game does that replaces its list. Writing
    // straight to it would change the shared list too.
    rmSync(join(path, 'servers.dat'))
    writeFileSync(join(path, 'servers.dat'), 'mine and more')
    // A new service, as after a restart of the launcher during the game.
    await createService().endGame(path, Date.now())
    expect([await service.isLinked(path), readFileSync(getPath('servers.dat'), 'utf8')]).toEqual([isShared, isShared ? 'mine and more' : 'mine'])
  }

  const list = readFileSync(join(import.meta.dirname, '../formats/testData/servers.dat'))
  // Keeps the beginning of a real list and fills the rest with zeros, which gives a readable list
  // without servers.
  const noServers = Buffer.concat([list.subarray(0, 13), Buffer.alloc(6)])
  const { app, path, getPath } = await createInstance()
  const service = await app.registry.getOrCreate(InstanceServerInfoService)
  await service.link(path)
  const end = async (startTime: number) => {
    rmSync(join(path, 'servers.dat'))
    writeFileSync(join(path, 'servers.dat'), noServers)
    await service.endGame(path, startTime)
    return readFileSync(getPath('servers.dat'))
  }
  // Another game has changed the shared list of servers after this game's start, or before it.
  for (const [startTime, shared] of [
    [0, list],
    [Date.now() + 1000, noServers],
  ] as const) {
    // Writing the shared list again sets its modification time to now. That is later than a start
    // time of 0, so the shared list is kept, but earlier than a start one second ahead, so the
    // game's list replaces it.
    writeFileSync(getPath('servers.dat'), list)
    expect(await end(startTime)).toEqual(shared)
  }
  // The game began to share the list of servers while it was running. The list itself is older than the game's start.
  writeFileSync(getPath('servers.dat'), list)
  // With this old time, a comparison of the modification time with the game's start would let the
  // empty list win. The time of the link has to count as well.
  utimesSync(getPath('servers.dat'), 0, 0)
  await service.link(path)
  expect(await end(Date.now() - 1000)).toEqual(list)
})

test('a game brings its servers into the list that it begins to share', async () => {
  const list = readFileSync(join(import.meta.dirname, '../formats/testData/servers.dat'))
  const noServers = Buffer.concat([list.subarray(0, 13), Buffer.alloc(6)])
  // A list that is empty or damaged on the instance's side must not cost the shared list any
  // servers, and a shared file of zero bytes takes over the instance's list unchanged.
  const cases: [shared: Buffer, own: Buffer, all: Buffer][] = [
    [noServers, list, joinServerLists(noServers, list)],
    [list, noServers, list],
    [list, Buffer.from('damaged'), list],
    [Buffer.alloc(0), list, list],
  ]
  for (const [shared, own, all] of cases) {
    const { app, path, getPath } = await createInstance()
    writeFileSync(getPath('servers.dat'), shared)
    writeFileSync(join(path, 'servers.dat'), own)
    const service = await app.registry.getOrCreate(InstanceServerInfoService)
    await service.link(path)
    expect([await service.isLinked(path), readFileSync(getPath('servers.dat'))]).toEqual([true, all])
  }
})

test('pages follow the options, whoever writes them, until the instance is deleted', async () => {
  const { path, service, instances } = await createInstance({ 'options.txt': 'lang:de_de\n', 'optionsshaders.txt': 'shaderPack=a.zip' })
  const state = await service.watch(path)
  await vi.waitFor(() => expect(state).toMatchObject({ lang: 'de_de', shaderPack: 'a.zip', eula: false }))
  await service.setEULA(path, true)
  await service.editGameSetting({ instancePath: path, resourcePacks: ['vanilla'] })
  await vi.waitFor(() => expect(state).toMatchObject({ resourcePacks: ['vanilla'], eula: true }))
  rmSync(join(path, 'options.txt'))
  mkdirSync(join(path, 'config/yosbr'), { recursive: true })
  writeFileSync(join(path, 'config/yosbr/options.txt'), 'lang:fr_fr')
  // No method of the service made this change, so it reaches the state only through the file
  // watcher. With `options.txt` gone, the options come from the mod's file, whose folder did not
  // exist when watching began.
  await vi.waitFor(() => expect(state.lang).toBe('fr_fr'))

  // The instance is still being watched at this point, and its deletion has to succeed all the
  // same.
  await instances.deleteInstance(path)
  expect(instances.state.instances).toEqual([])
})
