import { spawn } from 'node:child_process'
import { once } from 'node:events'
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
  expect(performance.now() - start).toBeGreaterThan(400)
})
