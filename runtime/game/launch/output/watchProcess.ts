import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { isSystemError } from '../../../files/presence.ts'
import { OutputReader } from './OutputReader.ts'

/** How a game ended. */
export interface ProcessExit {
  /** Never 0 after a crash, always 0 when the player has left the game; null when a signal ended the process. */
  code: number | null
  signal: NodeJS.Signals | null
  /** The crash report that the game printed, "" when it printed none. */
  crashReport: string
  /** The file of the crash report, "" when the game named none. */
  crashReportLocation: string
}

interface GameProcessEvents {
  'minecraft-stdout': [text: string]
  'minecraft-stderr': [text: string]
  /** The window of the game, or the world of a server, is there. Sent at most once. */
  'minecraft-window-ready': []
  /** The process has ended and all of its output has been reported. */
  'minecraft-exit': [exit: ProcessExit]
  /** The process could not be started or ended. */
  error: [error: Error]
}

/** Turns a stream of bytes into texts. */
type ReadText = (stream: Readable) => AsyncIterable<string>

const readUtf8: ReadText = (stream) => stream.setEncoding('utf-8')

/** In characters for each millisecond. A mod that fails in a loop writes more: then the game is to wait, and not every window. */
const MAX_SPEED = 3000
/** What a game may write at once. To read it any later than its errors would mix up their order. */
const MAX_BURST = 4 * 1024 * 1024

/**
 * For how long output may gather, in milliseconds. A game can write hundreds of lines in a second, which nobody reads one by one,
 * and each piece costs time: here, and in the windows that show it.
 */
const REST = 200
/** How much may gather, in characters. Some systems hold 8 KB for a reader, and a game that writes more has to wait. */
const MAX_GATHERED = 2048

/** For how long the output of a process that has ended must be silent to be given up. */
const QUIET_TIME = 1000

/** Follows a running game or server by its output. */
export function createMinecraftProcessWatcher(
  process: ChildProcess,
  emitter = new EventEmitter<GameProcessEvents>(),
  readText = readUtf8,
): EventEmitter<GameProcessEvents> {
  const output = new OutputReader()
  let hasHeard = false

  const isRunning = () => process.exitCode === null && process.signalCode === null

  /** @param isLate whether what the other stream has until then comes first, as what led to an error does */
  async function follow(stream: Readable | null, report: (text: string) => void, isLate = false) {
    if (!stream) return
    let ahead = 0
    let lastRead = performance.now()
    let last = { time: 0, length: 0 }
    try {
      for await (const text of readText(stream)) {
        hasHeard = true
        const now = performance.now()
        const time = now - lastRead
        ahead = Math.max(ahead - time * MAX_SPEED, 0) + text.length
        lastRead = now
        const excess = Math.max(ahead - MAX_BURST, 0)
        // What came first during a rest is a piece of its own, however much has gathered behind it.
        const speed = (last.length + text.length) / (last.time + time)
        last = { time, length: text.length }
        const pause = excess / MAX_SPEED || (isLate || isRunning() ? Math.min(REST, MAX_GATHERED / speed) : 0)
        if (pause && isLate) await sleep(pause)
        report(text)
        if (pause && !isLate) await sleep(pause)
      }
    } catch (error) {
      if (!isSystemError(error, 'ERR_STREAM_PREMATURE_CLOSE')) emitter.emit('error', error as Error)
    }
  }

  const allRead = Promise.all([
    follow(process.stdout, (text) => {
      const wasReady = output.isReady
      output.read(text)
      emitter.emit('minecraft-stdout', text)
      if (output.isReady && !wasReady) emitter.emit('minecraft-window-ready')
    }),
    follow(process.stderr, (text) => emitter.emit('minecraft-stderr', text), true),
  ])

  /** Programs that the game has started, such as a browser, can hold its output open long after its end. */
  function giveUpIfQuiet() {
    const streams = [process.stdout, process.stderr]
    // Output waits while an earlier piece is decoded, for which a thread may have to start.
    if (!hasHeard && !streams.some((stream) => stream?.readableLength)) streams.forEach((stream) => stream?.destroy())
    hasHeard = false
  }

  process.on('error', (error) => emitter.emit('error', error))
  process.on('exit', async (code, signal) => {
    hasHeard = false
    // Timers come before streams are read: after a busy second, what has arrived meanwhile gets its turn first.
    const quietTimer = setInterval(() => setImmediate(giveUpIfQuiet), QUIET_TIME)
    await allRead
    clearInterval(quietTimer)
    const { crashReport, crashReportLocation, isLeft } = output
    let end = { code, signal }
    // The game ends with 0 even after some crashes, and a server always does.
    if (crashReport || crashReportLocation) end.code ||= 1
    // Graphics drivers can fail as the window closes, when the world is saved and the player has left.
    else if (isLeft) end = { code: 0, signal: null }
    emitter.emit('minecraft-exit', { ...end, crashReport, crashReportLocation })
  })
  return emitter
}
