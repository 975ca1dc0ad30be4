import { computed, shallowReactive } from 'vue'
import { joinPerFrame } from '../shell/util/joinPerFrame.ts'
import { createLogReader } from './createLogReader.ts'
import type { LogRecord } from './LogRecord.ts'

/** A piece of a game's output; without a text the game has ended. */
interface Output {
  pid: number
  stream: 'stdout' | 'stderr'
  text?: string
}

/** What every game has written since the window opened, by the ids of their processes. */
export function useGameLogs() {
  const readers = new Map<number, ReturnType<typeof createGameReader>>()
  const logs = shallowReactive(new Map<number, LogRecord[]>())

  // A game can write thousands of lines in a second: the window hears of them once for each frame.
  const add = joinPerFrame<Output>((outputs) => {
    for (const { pid, stream, text } of outputs) {
      if (!readers.has(pid)) readers.set(pid, createGameReader())
      const reader = readers.get(pid)![stream]
      if (text === undefined) reader.end()
      else reader.read(text)
    }
    for (const pid of new Set(outputs.map(({ pid }) => pid))) logs.set(pid, readers.get(pid)!.records.slice())
  })
  window.gameMonitor.on('minecraft-stdout', ({ pid, stdout }) => add({ pid, stream: 'stdout', text: stdout }))
  window.gameMonitor.on('minecraft-stderr', ({ pid, stderr }) => add({ pid, stream: 'stderr', text: stderr }))
  window.gameMonitor.on('minecraft-exit', ({ pid }) => {
    add({ pid, stream: 'stdout' })
    add({ pid, stream: 'stderr' })
  })

  return { logs, pids: computed(() => [...logs.keys()].sort((a, b) => a - b)) }
}

function createGameReader() {
  const records: LogRecord[] = []
  return { records, stdout: createLogReader(records), stderr: createLogReader(records) }
}
