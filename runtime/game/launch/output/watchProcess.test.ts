/*
 * Runs the process watcher on small Node programs, and once on an imitated process whose pipe size
 * can be chosen. Most tests collect the reported text and wait for "minecraft-exit", which comes
 * after the output has been read. The expected times and counts follow from the limits in
 * `watchProcess.ts` and have to be adapted if those change.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { PassThrough, Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createMinecraftProcessWatcher } from './watchProcess.ts'

test('the last words of a game are not lost while its first ones take long to decode', async () => {
  const game = spawn(process.execPath, ['-e', `console.log('Jörg'); process.stdin.on('end', () => console.log('Crashed')).resume()`])
  const ended = once(game, 'exit')
  const watcher = createMinecraftProcessWatcher(game, undefined, async function* (stream) {
    for await (const bytes of stream) {
      if (!game.stdin.writableEnded) {
        game.stdin.end()
        // The wait is longer than `QUIET_TIME`, 1000 ms. The check for silence thus runs while
        // "Crashed" is still unread, and must not close the stream.
        await ended.then(() => sleep(1500))
      }
      yield String(bytes)
    }
  })
  let output = ''
  watcher.on('minecraft-stdout', (text) => (output += text))
  await once(watcher, 'minecraft-exit')
  expect(output).toBe('Jörg\nCrashed\n')
})

test('a game that writes without end is not read without a break, and still whole', async () => {
  const game = spawn(process.execPath, ['-e', `process.stdout.write('x'.repeat(6_000_000))`])
  const watcher = createMinecraftProcessWatcher(game)
  let length = 0
  let start = 0
  watcher.on('minecraft-stdout', (text) => {
    start ||= performance.now()
    length += text.length
  })
  await once(watcher, 'minecraft-exit')
  expect(length).toBe(6_000_000)
  // 6,000,000 characters exceed `MAX_BURST` by about 1.8 million. At 3000 per ms this takes about
  // 600 ms, so 400 leaves some tolerance.
  expect(performance.now() - start).toBeGreaterThan(400)
})

test('what a game writes line by line comes in a few pieces, and its errors after what led to them', async () => {
  const program = `let i = 0
    setInterval(() => {
      console.log(i++)
      if (i === 100) process.exit(console.error('Crashed'))
    }, 5)`
  const watcher = createMinecraftProcessWatcher(spawn(process.execPath, ['-e', program]))
  const texts: string[] = []
  for (const name of ['minecraft-stdout', 'minecraft-stderr'] as const) watcher.on(name, (text) => texts.push(text))
  await once(watcher, 'minecraft-exit')
  expect(texts.join('')).toBe(`${[...Array(100).keys()].join('\n')}\nCrashed\n`)
  // The program runs for about 500 ms and prints so slowly that the pause after a chunk is the
  // full 200 ms. Without pauses, there could be about 100 pieces.
  expect(texts.length).toBeLessThan(20)
})

test('a game that suddenly writes much does not wait for its reader, however little fits into its pipe', async () => {
  const stdout = new PassThrough({ highWaterMark: 4096 })
  // Both codes are null, as for a running process. Otherwise the watcher would not pause to
  // collect output, and the test would prove nothing.
  const game = Object.assign(new EventEmitter(), { stdout, stderr: null, exitCode: null, signalCode: null })
  createMinecraftProcessWatcher(game as unknown as ChildProcess)
  stdout.write('Loading\n')
  // Lets the pause after the first chunk pass, so that the flood follows a time of silence.
  await sleep(300)
  const begin = performance.now()
  await pipeline(Readable.from(Array(10_000).fill('x'.repeat(99) + '\n')), stdout)
  // With a pause after each chunk, this would take 49 s.
  expect(performance.now() - begin).toBeLessThan(10_000)
})

test.each([
  ['[Render thread/INFO]: Stopping!', 0],
  ['[Client thread/INFO] [minecraft/Minecraft]: Stopping!', 0],
  ['<log4j:Message><![CDATA[Stopping!]]></log4j:Message>', 0],
  ['[Render thread/INFO]: Stopping!\n# A fatal error has been detected by the Java Runtime Environment:', 0],
  ['[Render thread/INFO]: Stopping!\n---- Minecraft Crash Report ----', 5],
  ['[Render thread/INFO]: [CHAT] <Robin> : Stopping!', 5],
  ['[Server thread/INFO]: Stopping server', 5],
  // Forge prints this before its error screen, which the user then closes.
  ['Crash report saved to ./crash-reports/crash-fml.txt\n[Render thread/INFO]: Stopping!', 5],
])('who leaves a game is told of no crash, whatever its graphics driver does at the end: %s', async (line, code) => {
  // 5 differs from both 0 and 1, which shows whether the watcher kept the code or replaced it.
  // Setting `exitCode` instead of calling `process.exit()` lets the program finish writing first.
  const watcher = createMinecraftProcessWatcher(spawn(process.execPath, ['-e', `console.log(process.argv[1]); process.exitCode = 5`, line]))
  const [end] = await once(watcher, 'minecraft-exit')
  expect(end).toMatchObject({ code })
})
