/*
 * Runs whole exports through `InstanceIOService`, to a folder or over SSH, and checks which files
 * of the server are replaced, kept or removed. `start` creates an instance and a small made-up
 * version of the game. Most tests then export, change files in the instance, on the server or in
 * both, and export to the same place again. The second export relies on the record that the first
 * one left in the server's folder, so the order of these steps matters.
 */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test, vi } from 'vitest'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { canLinkFolders, hasSftpServer, hasShell } from '#tests/support/conditions'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createTestFolder } from '#tests/support/folders'
import { listFiles } from '#tests/support/listFiles'
import { startSshServer } from '#tests/support/startSshServer'
import { createServerLaunchOption } from '../../game/launch/createLaunchOptions.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { VersionService } from '../../game/versions/VersionService.ts'
import { InstanceIOService } from '../InstanceIOService.ts'

const library = { isNative: false, download: { path: 'org/a/a.jar' } }
/**
 * The JVM argument contains a space, quotes and a percent sign, which the start scripts must each
 * pass on unchanged.
 */
const version = { minecraftVersion: '1.20.1', mainClass: 'Main', libraries: [library], arguments: { jvm: ['-Da=b "c" 100%'], game: [] } }

/**
 * `mods/a.jar` exists twice: the instance has "new", its own server "old". An export takes mods
 * from the instance first. `big` has 5 MB, so that an upload can be interrupted in the middle of
 * it.
 */
async function start() {
  const { app, root, getPath, path, tasks } = await createInstanceApp({
    'server/world/level.dat': 'level',
    'server/mods/a.jar': 'old',
    'mods/a.jar': 'new',
    'server/big': 'x'.repeat(5e6),
  })
  // Each test gets its own copy, so it can set or delete `jar` without affecting others.
  // `resolveServerVersion` returns this same object, so a change counts from the next export on.
  const server: typeof version & { jar?: string } = { ...version }
  Object.assign(app, { appDataPath: root })
  // Both files are needed by every export: `#copyProgram` copies the libraries and the game's
  // server jar, and fails if one is missing.
  writeFiles(getPath(), { 'libraries/org/a/a.jar': 'a', 'libraries/net/minecraft/server/1.20.1/server-1.20.1-bundled.jar': 'server' })
  app.registry
    .register(VersionService, { resolveServerVersion: async () => server } as never)
    .register(LaunchService, { generateServerOptions: createServerLaunchOption } as never)
  const service = await app.registry.getOrCreate(InstanceIOService)
  const options: LaunchRequest = { version: '1.20.1', gameDirectory: path, maxMemory: 1024, nogui: true }
  const files = ['world/level.dat', 'big', 'mods/a.jar'].map((name) => ({ path: name, hashes: {} }))
  const exportTo = (folder: string, names: string[]) =>
    service.exportInstanceAsServer({ output: { type: 'folder', path: folder }, options, files: names.map((name) => ({ path: name, hashes: {} })) })
  return { service, options, files, root, tasks, getPath, server, exportTo }
}

/**
 * There is no `server.jar`, as the version has no `jar` by default.
 */
const SERVER_FILES = [
  '.exported-files.json',
  'big',
  'libraries/net/minecraft/server/1.20.1/server-1.20.1-bundled.jar',
  'libraries/org/a/a.jar',
  'mods/a.jar',
  'server.bat',
  'server.sh',
  'world/level.dat',
]

test.runIf(hasShell)('an exported server starts from anywhere, with exactly its arguments', async () => {
  const { service, options, files } = await start()
  // The apostrophe and the spaces check that `server.sh` quotes its own folder when it changes to
  // it.
  const folder = join(createTestFolder(), `it's a server`)
  await service.exportInstanceAsServer({ output: { type: 'folder', path: folder }, options, files })
  expect(listFiles(folder)).toEqual(SERVER_FILES)
  expect(readFileSync(join(folder, 'mods/a.jar'), 'utf8')).toBe('new')

  const programs = createTestFolder()
  writeFileSync(join(programs, 'java'), '#!/bin/sh\npwd\nfor word; do echo "$word"; done\n')
  chmodSync(join(programs, 'java'), 0o755)
  const { stdout } = await promisify(execFile)(join(folder, 'server.sh'), { cwd: '/', env: { PATH: `${programs}:${process.env.PATH}` } })
  const classPath = 'libraries/org/a/a.jar:libraries/net/minecraft/server/1.20.1/server-1.20.1-bundled.jar'
  expect(stdout.trim().split('\n')).toEqual([folder, '-Xmx1024M', '-Da=b "c" 100%', '-cp', classPath, 'Main', 'nogui'])
  expect(readFileSync(join(folder, 'server.bat'), 'utf8')).toContain('100%%')
})

test('a server that goes on elsewhere gets what is new here, and keeps its world', async () => {
  const { options, files, exportTo } = await start()
  const desktop = createTestFolder()
  // This file makes the chosen folder neither empty nor a server, so `findServerFolder` adds a
  // subfolder. It does so at each export, as the record and the scripts are only in the subfolder.
  writeFiles(desktop, { 'mods/mine.txt': '' })
  const game = options.gameDirectory
  const folder = join(desktop, `${basename(game)}-server`)
  const exportFiles = (names: string[]) => exportTo(desktop, names)
  expect(await exportFiles(files.map(({ path }) => path))).toBe(folder)

  // "played there" has another size than "level", so the change is noticed at once. With equal
  // sizes, times up to two seconds apart would count as unchanged.
  writeFiles(folder, { 'world/level.dat': 'played there', 'mods/theirs.jar': 'theirs' })
  // The instance's own server still has its `mods/a.jar`, but `findGone` only looks at the
  // instance's mods. So the exported copy is removed, while `theirs.jar` stays, as no record lists
  // it.
  rmSync(join(game, 'mods/a.jar'))
  writeFiles(game, { 'mods/a-2.jar': 'newer', 'server/big': 'changed' })
  // The world is unchanged in the instance since the last export, so the one played on the server
  // is left alone without an error.
  await exportFiles(['world/level.dat', 'big', 'mods/a-2.jar'])
  expect(listFiles(join(folder, 'mods'))).toEqual(['a-2.jar', 'theirs.jar'])
  const read = (name: string) => readFileSync(join(folder, name), 'utf8')
  expect([read('big'), read('world/level.dat')]).toEqual(['changed', 'played there'])

  // Now the world has changed on both sides. `findWorlds` throws before the export writes
  // anything.
  writeFiles(game, { 'server/world/level.dat': 'played here too' })
  await expect(exportFiles(['world/level.dat'])).rejects.toMatchObject({ name: 'ServerWorldPlayedError' })
  expect(read('world/level.dat')).toBe('played there')
  expect(listFiles(desktop)).toContain('mods/mine.txt')

  // The user has copied the world back to the instance.
  writeFiles(game, { 'server/world/level.dat': 'played there' })
  // The times now differ by decades, so only the digest can show that both worlds are equal. As
  // their sizes match, `#lookInto` reads the server's file to get it.
  utimesSync(join(game, 'server/world/level.dat'), 1, 1)
  await exportFiles(['world/level.dat'])
})

test('nothing of an export that broke off, another world or an old mod stays, but what was left out and what the server wrote itself', async () => {
  const { options, getPath, exportTo } = await start()
  const folder = createTestFolder()
  const game = options.gameDirectory
  const exportFiles = (...names: string[]) => exportTo(folder, names)

  const theirs = ['ops.json', 'config/a', 'mods/ranks/data.json']
  writeFiles(game, { 'mods/b-1.f.jar': '', 'server/world/old.mca': '', 'server/ops.json': '[]', 'server/config/a': 'a', 'server/mods/ranks/data.json': '' })
  const library = getPath('libraries/org/a/a.jar')
  // The missing library fails the export only after the record was written and the mods were
  // queued. `end` waits for all queued writes before it throws, so `b-1.f.jar` still arrives.
  renameSync(library, `${library}.away`)
  await expect(exportFiles('mods/a.jar', 'mods/b-1.f.jar')).rejects.toThrow('a.jar')
  expect(listFiles(folder)).toContain('mods/b-1.f.jar')
  renameSync(`${library}.away`, library)
  // Both names become `mods/b-` in `getProjectName`, so the second counts as another version of
  // the same mod. The next export leaves it out, and the server therefore keeps the old one until
  // the new one is given.
  renameSync(join(game, 'mods/b-1.f.jar'), join(game, 'mods/b-1.j.jar'))
  await exportFiles('mods/a.jar')
  expect(listFiles(folder)).toContain('mods/b-1.f.jar')
  const others = ['world/level.dat', 'mods/b-1.j.jar', ...theirs]
  await exportFiles('mods/a.jar', 'world/old.mca', ...others)
  expect(listFiles(join(folder, 'mods'))).toEqual(['a.jar', 'b-1.j.jar', 'ranks/data.json'])

  writeFiles(folder, Object.fromEntries(theirs.map((name) => [name, 'theirs'])))
  // Another world takes the place of the exported one. Nobody has played on the server, so its
  // `level.dat` is replaced, and `old.mca` is removed as it no longer exists here.
  rmSync(join(game, 'server/world'), { recursive: true })
  writeFiles(game, { 'server/world/level.dat': 'another', 'server/world/new.mca': '', 'server/ops.json': '["mine too"]' })
  // The file has a new time, but the same content.
  utimesSync(join(game, 'server/config/a'), 1, 1)
  await exportFiles('world/new.mca', ...others)
  // `a.jar` was not chosen this time, but it still exists in the instance. Only files that are
  // gone from there are removed from the server.
  expect(listFiles(join(folder, 'mods'))).toEqual(['a.jar', 'b-1.j.jar', 'ranks/data.json'])
  expect(listFiles(join(folder, 'world'))).toEqual(['level.dat', 'new.mca'])
  expect(theirs.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(theirs.map(() => 'theirs'))
})

test('what the last version of a modpack had for its server goes, unless the owner of the server has changed it', async () => {
  const { options, server, exportTo } = await start()
  const folder = createTestFolder()
  const game = options.gameDirectory
  const exportFiles = (...names: string[]) => exportTo(folder, names)
  writeFiles(game, { 'kubejs/old.js': 'old', 'kubejs/tuned.js': 'old', 'config/left-out.txt': '', 'scripts/a.zs': 'a' })
  // With `jar` set, the library is also copied to `server.jar` and recorded under that name.
  server.jar = 'org/a/a.jar'
  await exportFiles('kubejs/old.js', 'kubejs/tuned.js', 'config/left-out.txt', 'scripts/a.zs')
  expect(listFiles(folder)).toContain('server.jar')

  writeFiles(folder, { 'kubejs/tuned.js': 'tuned there' })
  rmSync(join(game, 'kubejs'), { recursive: true })
  writeFiles(game, { 'kubejs/new.js': 'new' })
  // The record still lists `server.jar`, but this version has none. It is treated like a setting
  // that was deleted here, and removed because the server's copy is unchanged.
  delete server.jar
  await exportFiles('kubejs/new.js', 'scripts/a.zs')
  // The pattern also hides `server.jar`, so that file is checked separately below.
  const isProgram = (name: string) => /^(libraries|server|\.exported)/.test(name)
  expect(listFiles(folder).filter((name) => !isProgram(name))).toEqual(['config/left-out.txt', 'kubejs/new.js', 'kubejs/tuned.js', 'scripts/a.zs'])
  expect(listFiles(folder)).not.toContain('server.jar')
})

test('a server gets new settings, but keeps those that its owner has tuned, and a world that was played there as it is', async () => {
  const { options, exportTo } = await start()
  const folder = createTestFolder()
  const game = options.gameDirectory
  const names = ['config/tuned.txt', 'config/rewritten.txt', 'world/level.dat', 'world/DIM1/end.mca']
  writeFiles(game, { 'config/tuned.txt': 'old', 'config/rewritten.txt': 'old', 'server/world/DIM1/end.mca': '' })
  await exportTo(folder, names)

  writeFiles(folder, { 'config/tuned.txt': 'tuned there', 'world/level.dat': 'played there' })
  // Only the time changes, as when a program saves the same settings again. The digest in the
  // record still matches, so the file does not count as tuned and gets the newer content.
  utimesSync(join(folder, 'config/rewritten.txt'), 1, 1)
  // The instance still has `end.mca`, but no file of a played world is given, not even one that
  // the server lacks.
  rmSync(join(folder, 'world/DIM1'), { recursive: true })
  writeFiles(game, { 'config/tuned.txt': 'newer', 'config/rewritten.txt': 'newer' })
  await exportTo(folder, names)
  expect(['config/tuned.txt', 'config/rewritten.txt'].map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(['tuned there', 'newer'])
  expect(listFiles(join(folder, 'world'))).toEqual(['level.dat'])
})

test.runIf(canLinkFolders)('games keep the mods and the world to which a server has links', async () => {
  const { options, exportTo } = await start()
  const folder = createTestFolder()
  const game = options.gameDirectory
  writeFiles(game, { 'mods/b.jar': '', 'saves/One/level.dat': 'level' })
  // An existing `server.properties` marks the folder as a server, so the export writes to it
  // directly and meets the links.
  writeFiles(folder, { 'server.properties': '' })
  symlinkSync(join(game, 'mods'), join(folder, 'mods'), 'junction')
  symlinkSync(join(game, 'saves/One'), join(folder, 'world'), 'junction')
  const exportFiles = (path: string, ...names: string[]) => exportTo(path, names)
  await exportFiles(folder, 'mods/a.jar', 'mods/b.jar', 'world/level.dat')
  await exportFiles(folder, 'mods/a.jar')
  expect(listFiles(join(game, 'mods'))).toEqual(['a.jar', 'b.jar'])

  writeFiles(game, { 'server/world/level.dat': 'another' })
  // Entries in linked folders are dropped from the record, so "level" counts as played on the
  // server. If its entry were used, the world would seem unchanged there, and "another" would be
  // written into the linked save.
  await expect(exportFiles(folder, 'world/level.dat')).rejects.toMatchObject({ name: 'ServerWorldPlayedError' })
  expect(readFileSync(join(game, 'saves/One/level.dat'), 'utf8')).toBe('level')

  // Files in the instance's own server are hard links to those of instances.
  writeFiles(game, { 'server/server.properties': '' })
  // Both names share one content. Overwriting `mods/a.jar` in place would change the other name
  // too, so the export must replace the file.
  linkSync(join(game, 'server/mods/a.jar'), join(folder, 'a of another game.jar'))
  await exportFiles(join(game, 'server'), 'mods/a.jar')
  expect(readFileSync(join(folder, 'a of another game.jar'), 'utf8')).toBe('old')
})

test('a server that was there before keeps its settings, and what has gone here meanwhile is left out', async () => {
  const { options, exportTo } = await start()
  const folder = createTestFolder()
  // `[]` with a line break has 3 bytes, the size of an empty list, so `ops.json` may be replaced.
  // The longer whitelist is kept, and in `server.properties` only `level-name` changes.
  writeFiles(folder, { 'server.properties': 'server-port=31337\nlevel-name=old\n', 'whitelist.json': '["friend"]', 'ops.json': '[]\n' })
  writeFiles(options.gameDirectory, { 'server/server.properties': '', 'server/whitelist.json': '[]', 'server/ops.json': '["me"]' })
  const exportFiles = (...names: string[]) => exportTo(folder, names)
  // The second round checks that the kept files are still kept once there is a record.
  // `usercache.json` exists nowhere and is skipped without an error, unlike a missing mod.
  for (const _ of [1, 2]) await exportFiles('server.properties', 'whitelist.json', 'ops.json', 'usercache.json', 'world/level.dat')
  const read = (name: string) => readFileSync(join(folder, name), 'utf8')
  expect(['server.properties', 'whitelist.json', 'ops.json'].map(read)).toEqual(['server-port=31337\nlevel-name=world\n', '["friend"]', '["me"]'])
  await expect(exportFiles('mods/gone.jar')).rejects.toThrow('gone.jar')
})

test('whoever plays on during an export has played here, not there', async () => {
  const { service, options } = await start()
  const folder = createTestFolder()
  const exportWorld = () =>
    service.exportInstanceAsServer({ output: { type: 'folder', path: folder }, options, files: [{ path: 'world/level.dat', hashes: {} }] })
  const first = exportWorld()
  // The record is written before any file is copied, so its appearance shows that the states of
  // the files were already read.
  await vi.waitFor(() => expect(listFiles(folder)).toContain('.exported-files.json'), { interval: 1 })
  writeFiles(options.gameDirectory, { 'server/world/level.dat': 'played on' })
  await first
  // The record must describe "played on", which was copied, and not the earlier "level". Otherwise
  // the server's world would seem to have been played there, and the next export would throw.
  writeFiles(options.gameDirectory, { 'server/world/level.dat': 'played the next evening' })
  await exportWorld()
  expect(readFileSync(join(folder, 'world/level.dat'), 'utf8')).toBe('played the next evening')
})

test.runIf(hasSftpServer)('an upload goes on where it was cut off, and sends nothing twice', async () => {
  const { service, options, files, tasks } = await start()
  const { port, traffic, clients } = await startSshServer()
  const folder = join(createTestFolder(), 'my "server"')
  const output = { type: 'ssh' as const, host: '127.0.0.1', port, username: 'me', credentials: { password: 'secret' }, path: folder }
  const upload = () => service.exportInstanceAsServer({ output, options, files })

  const first = upload()
  // More than 1 MB has arrived by now, so the connection is cut within the 5 MB of `big`.
  await vi.waitFor(() => expect(traffic.received).toBeGreaterThan(1e6), { interval: 1 })
  clients[0]!.end()
  await expect(first).rejects.toThrow()

  await upload()
  expect(listFiles(folder)).toEqual(SERVER_FILES)
  expect(readFileSync(join(folder, 'big'), 'utf8')).toBe('x'.repeat(5e6))
  expect(tasks.at(-1)!.progress).toBeGreaterThanOrEqual(5e6)

  traffic.received = 0
  await upload()
  // `big` alone is a thousand times larger than this limit. The rest leaves room for the record
  // and the scripts, which each export emits again.
  expect(traffic.received).toBeLessThan(5000)

  // While the upload is paused, the other machine closes the connection.
  rmSync(join(folder, 'big'))
  // `big` is unchanged in the instance, but `decide` gives a file again if the server lacks it.
  const paused = upload()
  await vi.waitFor(() => expect(traffic.received).toBeGreaterThan(1e6), { interval: 1 })
  const [task, client] = [tasks.at(-1)!, clients.at(-1)!]
  await task.pause()
  // `once` is called before `end`, so that the event cannot be missed. The task resumes only after
  // the connection is closed.
  await Promise.all([once(client, 'close'), client.end()])
  await task.resume()
  await paused
  expect(readFileSync(join(folder, 'big'), 'utf8')).toBe('x'.repeat(5e6))
})

test.runIf(hasSftpServer)('a machine that is not the one of last time gets no password', async () => {
  const { service, options, root } = await start()
  const { port, close } = await startSshServer()
  const connect = (password: string) => {
    const output = { type: 'ssh' as const, host: '127.0.0.1', port, username: 'me', credentials: { password }, path: createTestFolder() }
    return service.exportInstanceAsServer({ output, options, files: [] })
  }
  await expect(connect('wrong')).rejects.toMatchObject({ level: 'client-authentication' })
  await connect('secret')
  await close()
  // Another server now answers at the same address and port. The password is right, so the error
  // must come from the comparison with `known_hosts`, and it names the line to remove.
  await startSshServer(port)
  await expect(connect('secret')).rejects.toThrow(`remove line 1 of ${join(root, 'known_hosts')}`)
})

test('a disk that cannot take the server fails the export', async () => {
  const { service, options } = await start()
  const folder = createTestFolder()
  // A folder with the name of a script cannot be replaced by a file. Its name also makes
  // `findServerFolder` accept the chosen folder, so the export runs into it.
  mkdirSync(join(folder, 'server.sh'))
  await expect(service.exportInstanceAsServer({ output: { type: 'folder', path: folder }, options, files: [] })).rejects.toThrow('server.sh')
})
