/*
 * Starts real Java processes and follows them to their end, with a small jar in the place of the
 * game. The jar and its version are built once in a shared folder. The game carries out the acts
 * named on its command line, such as printing, crashing or exiting with a code. `play` connects
 * such a process to the decoder and the watcher and gathers what they report, so most tests only
 * choose acts and compare the outcome.
 */
import { once } from 'node:events'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { hasOwnPrograms, hasShell } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { buildGameJar, buildNativesJar, readGameReport } from '#tests/world/game/buildGame'
import { exists } from '../../files/presence.ts'
import { Version } from '../versions/Version.ts'
import { launch, launchServer } from './launch.ts'
import type { LaunchOption } from './LaunchOption.ts'
import { decode, guessEncodingByBuffer } from './output/encoding.ts'
import type { EncodingWorker } from './output/EncodingWorker.ts'
import { OutputDecoder } from './output/OutputDecoder.ts'
import { createMinecraftProcessWatcher } from './output/watchProcess.ts'

let root: string

/**
 * The library gives no checksum or size, so the jar built for the tests does not have to match
 * one. The first test learns from the game's report whether its native code was loaded.
 */
const version = {
  id: 'game',
  mainClass: 'net.minecraft.client.main.Main',
  assets: '5',
  arguments: {
    game: ['--username', '${auth_player_name}', '--version', '${version_name}'],
    jvm: ['-Djava.library.path=${natives_directory}', '-cp', '${classpath}'],
  },
  libraries: [{ name: 'test:standin:1:natives-any', downloads: { artifact: {} } }],
}

// The version's folder has to exist before its files are written. Building the jars can take
// longer than the usual limit for a hook, hence the 60 seconds.
beforeAll(async () => {
  root = createTestFolder()
  await mkdir(join(root, 'versions/game'), { recursive: true })
  await Promise.all([
    writeFile(join(root, 'versions/game/game.json'), JSON.stringify(version)),
    buildGameJar(join(root, 'versions/game/game.jar')),
    buildNativesJar(join(root, 'libraries/test/standin/1/standin-1-natives-any.jar')),
  ])
}, 60_000)

/**
 * Turns the acts into pairs of arguments in the same order: `ready` and `exit:3` become `--act
 * ready --act exit:3`. The child and the promise of its end come back in an object. If the promise
 * were returned directly, awaiting `play` would wait for the end of the game.
 */
async function play(acts: string[], options: Partial<LaunchOption> = {}) {
  const child = await launch({
    gamePath: join(root, 'instance'),
    resourcePath: root,
    javaPath: 'java',
    version: 'game',
    extraJVMArgs: [],
    extraMCArgs: acts.flatMap((act) => ['--act', act]),
    ...options,
  })
  // Decodes in the test's own thread behind the asynchronous interface that the decoder expects.
  const worker: EncodingWorker = {
    decode: async (...args) => decode(...args),
    guessEncodingByBuffer: async (bytes) => guessEncodingByBuffer(bytes),
  }
  const decoder = new OutputDecoder(worker, (error) => expect.fail(String(error)))
  // Nothing is awaited between the start and the listeners below, so no event can slip by before
  // they are attached.
  const watcher = createMinecraftProcessWatcher(child, undefined, (stream) => decoder.read(stream))
  let stdout = ''
  let stderr = ''
  watcher.on('minecraft-stdout', (text) => (stdout += text))
  watcher.on('minecraft-stderr', (text) => (stderr += text))
  const ready = vi.fn()
  watcher.on('minecraft-window-ready', ready)
  // Both texts are read at the moment of the exit event. Output that arrived later would be
  // missing, and that is how the tests notice a wrong order.
  const ended = once(watcher, 'minecraft-exit').then(([exit]) => ({ exit, stdout, stderr, ready }))
  return { child, ended }
}

test('the game starts with its natives, in its own folder, and is followed to its end', async () => {
  // `ready` is given twice, yet the watcher may announce the window only once.
  const { ended } = await play(['ready', 'ready', 'crash:no more luck', 'fail:trouble', 'exit:3'])
  const { exit, stdout, stderr, ready } = await ended

  const { arguments: words, properties, nativeLibrary } = readGameReport(stdout)
  expect(words.slice(0, 4)).toEqual(['--username', 'Steve', '--version', 'game'])
  expect(nativeLibrary).toBe('loaded')
  if (hasOwnPrograms) expect(properties['user.dir']).toBe(join(root, 'instance'))
  expect(ready).toHaveBeenCalledOnce()
  expect(stderr.trim()).toBe('trouble')
  // The pattern uses `[^]` because the dot does not match line breaks, and the description stands
  // some lines below the heading.
  expect(exit).toEqual({
    code: 3,
    signal: null,
    crashReport: expect.stringMatching(/^---- Minecraft Crash Report ----[^]*Description: no more luck/),
    crashReportLocation: expect.stringMatching(/crash-reports.crash-.*\.txt$/),
  })
  expect(await readFile(exit.crashReportLocation, 'utf-8')).toContain('no more luck')
})

// The three games run side by side, so an encoding guessed for one must not leak into another.
// Each prints its text before and after 20,000 lines, which shows that the encoding holds
// throughout and that nothing is cut off at the end.
test('games at once keep their own encodings, and all of their output comes before their end', async () => {
  const texts = {
    'UTF-8': 'é 加载',
    'windows-1251': 'Ошибка загрузки пакета ресурсов',
    GBK: '加载资源包时发生错误，请检查您的安装',
  }
  await Promise.all(
    Object.entries(texts).map(async ([encoding, text]) => {
      // The text travels percent-encoded, so the command line stays within ASCII and cannot spoil
      // it. Several properties are set because the one that decides about the output depends on
      // the version of Java.
      const { ended } = await play([`print:${encodeURIComponent(text)}`, 'flood:20000', `print:${encodeURIComponent(text)}`], {
        extraJVMArgs: [`-Dstdout.encoding=${encoding}`, `-Dsun.stdout.encoding=${encoding}`, `-Dfile.encoding=${encoding}`],
        extraExecOption: { env: { ...process.env, LC_ALL: 'C.UTF-8' } },
      })
      // The first line is the game's report on itself and is skipped. The empty string expected at
      // the end comes from the final line break.
      const lines = (await ended).stdout.split(/\r?\n/)
      expect(lines.slice(1)).toEqual([text, ...Array.from({ length: 20000 }, (_, i) => `[12:00:00] [main/INFO]: Line ${i + 1}`), text, ''])
    }),
  )
})

test.runIf(hasShell)('a program that the game has started does not keep the game from ending', async () => {
  // Stands in for a program that the game starts, such as a browser. It runs until its file is deleted.
  const program = join(root, 'program.sh')
  // `$0` is the path of the script, so the loop ends once the file is gone.
  await writeFile(program, 'while [ -e "$0" ]; do sleep 0.1; done')
  const { ended } = await play([`start:sh ${program}`, 'fail:last words'])
  // The script is deleted only after this line. If the watcher waited for the script too, neither
  // could finish.
  const { exit, stderr } = await ended
  await rm(program)
  expect(exit.code).toBe(0)
  expect(stderr).toContain('last words')
})

test('a missing program shows as an error of a process without an id', async () => {
  const child = await launch({
    gamePath: join(root, 'other'),
    resourcePath: root,
    javaPath: join(root, 'no/java'),
    version: 'game',
    prechecks: [],
  })
  // Node.js reports a program that it cannot start through an event on the child, so `launch`
  // itself succeeds. The empty list of prechecks above keeps them from failing first.
  const [error] = await once(createMinecraftProcessWatcher(child), 'error')
  expect(child.pid).toBeUndefined()
  expect(error).toMatchObject({ code: 'ENOENT', syscall: expect.stringContaining('spawn') })
})

test('a game with damaged files does not start', async () => {
  const jar = join(root, 'libraries/test/standin/1/standin-1-natives-any.jar')
  const options = { gamePath: join(root, 'other'), resourcePath: root, javaPath: 'java', spawn: vi.fn() }
  // No file here has a checksum of forty times the letter f, so the jar of the game counts as
  // corrupted although it is intact.
  const broken = { ...(await Version.parse(root, 'game')), downloads: { client: { sha1: 'f'.repeat(40), size: 1, url: '' } } }
  await expect(launch({ ...options, version: broken })).rejects.toMatchObject({ error: 'CorruptedVersionJar', version: 'game' })
  await rename(jar, `${jar}.away`)
  await expect(launch({ ...options, version: 'game' })).rejects.toMatchObject({
    error: 'MissingLibraries',
    libraries: [{ version: '1' }],
  })
  // Put back because the tests share the folder.
  await rename(`${jar}.away`, jar)
  // Both refusals have to come before the start, so not even a short-lived process may appear.
  expect(options.spawn).not.toHaveBeenCalled()
})

test('a server takes its commands from its input and outlives a closed output', async () => {
  const child = await launchServer({
    javaPath: 'java',
    classPath: [join(root, 'versions/game/game.jar')],
    mainClass: version.mainClass,
    extraMCArgs: ['--act', 'wait:500', '--act', 'print:unheard', '--act', 'serve', '--act', 'touch:stopped'],
    extraExecOption: { cwd: join(root, 'server') },
  })
  // Closes the reading end while the server still waits its 500 milliseconds, so `print:unheard`
  // meets a closed pipe.
  child.stdout!.destroy()
  child.stdin!.write('/stop\n')
  expect(await once(child, 'exit')).toEqual([0, null])
  // The file is made by the last act, after the failed print and after the stop command. It thus
  // proves that the server survived the one and obeyed the other.
  expect(await exists(join(root, 'server/stopped'))).toBe(true)
})
