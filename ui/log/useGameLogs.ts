import { computed, shallowReactive } from 'vue'
import { joinPerFrame } from '../shell/util/joinPerFrame.ts'
import { createLogReader } from './createLogReader.ts'
import type { LogRecord } from './LogRecord.ts'

/** Maximum number of messages per game. Servers run for days, and the list is copied for every frame with new messages. */
const MAX_RECORDS = 20_000

const MAX_ENDED_GAMES = 10

/** A piece of a game's output. Without `text`, it means that the game has ended. */
interface Output {
  pid: number
  stream: 'stdout' | 'stderr'
  text?: string
}

/** Output of all games since the window was opened, by process id. */
export function useGameLogs() {
  const readers = new Map<number, ReturnType<typeof createGameReader>>()
  const logs = shallowReactive(new Map<number, LogRecord[]>())
  const ended: number[] = []

  // A game can write thousands of lines per second, so the window is updated only once per frame.
  const add = joinPerFrame<Output>((outputs) => {
    for (const { pid, stream, text } of outputs) {
      if (!readers.has(pid)) readers.set(pid, createGameReader())
      const reader = readers.get(pid)![stream]
      if (text === undefined) reader.end()
      else reader.read(text)
    }
    for (const pid of new Set(outputs.map(({ pid }) => pid))) {
      const { records, stdout, stderr } = readers.get(pid)!
      const excess = records.length - MAX_RECORDS
      // Remove old messages of the log in blocks, as the rows would otherwise move all the time while the user is reading further up.
      if (excess > MAX_RECORDS / 4) {
        records.splice(0, excess)
        stdout.drop(excess)
        stderr.drop(excess)
      }
      logs.set(pid, records.slice())
    }
  })
  window.gameMonitor.on('minecraft-stdout', ({ pid, stdout }) => add({ pid, stream: 'stdout', text: stdout }))
  window.gameMonitor.on('minecraft-stderr', ({ pid, stderr }) => add({ pid, stream: 'stderr', text: stderr }))
  window.gameMonitor.on('minecraft-exit', ({ pid }) => {
    add({ pid, stream: 'stdout' })
    add({ pid, stream: 'stderr' })
    ended.push(pid)
    if (ended.length <= MAX_ENDED_GAMES) return
    const oldest = ended.shift()!
    readers.delete(oldest)
    logs.delete(oldest)
  })

  return { logs, pids: computed(() => [...logs.keys()].sort((a, b) => a - b)) }
}

function createGameReader() {
  const records: LogRecord[] = []
  return { records, stdout: createLogReader(records), stderr: createLogReader(records) }
}
