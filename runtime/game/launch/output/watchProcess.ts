import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { isSystemError } from '../../../files/presence.ts'
import { OutputReader } from './OutputReader.ts'

export interface ProcessExit {
  /** Exit code. Not 0 after a crash, 0 if the user has left the game, null if a signal ended the process. */
  code: number | null
  signal: NodeJS.Signals | null
  /** Crash report that the game has printed, or "". */
  crashReport: string
  /** Path of the crash report's file, as the game has printed it, or "". */
  crashReportLocation: string
}

interface GameProcessEvents {
  'minecraft-stdout': [text: string]
  'minecraft-stderr': [text: string]
  /** The game has shown its window, or a server has started to load its world. Emitted at most once. */
  'minecraft-window-ready': []
  /** The process has ended, and all of its output has been reported. */
  'minecraft-exit': [exit: ProcessExit]
  /** The process could not be started or ended. */
  error: [error: Error]
}

type ReadText = (stream: Readable) => AsyncIterable<string>

const readUtf8: ReadText = (stream) => stream.setEncoding('utf-8')

/** Maximum speed of the output, in characters per ms. A game that prints more has to wait, so that windows stay responsive. */
const MAX_SPEED = 3000
/** Number of characters that a game can print at once without waiting. A pause would mix up the order of output and errors. */
const MAX_BURST = 4 * 1024 * 1024

/**
 * Maximum time during which output is collected, in ms. A game can print hundreds of lines per second, and each chunk costs time.
 */
const REST = 200
/** Amount of output that is collected at most, in characters. Some systems buffer only 8 KB, and then the game has to wait. */
const MAX_GATHERED = 2048

/** Time without output, in ms, after which the streams of an ended process are closed. */
const QUIET_TIME = 1000

export function createMinecraftProcessWatcher(
  process: ChildProcess,
  emitter = new EventEmitter<GameProcessEvents>(),
  readText = readUtf8,
): EventEmitter<GameProcessEvents> {
  const output = new OutputReader()
  let hasHeard = false

  const isRunning = () => process.exitCode === null && process.signalCode === null

  /**
   * Reports the output of one stream.
   * @param isLate whether to report text only after the pause. The other stream comes first then, as it may explain an error
   */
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
        // The first chunk of output after a pause is small, however much is waiting. So the speed is computed from two chunks.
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

  /** Closes the streams if no output has arrived. Programs that the game has started, such as a browser, can hold them open. */
  function giveUpIfQuiet() {
    const streams = [process.stdout, process.stderr]
    // Unread output may be waiting while an earlier chunk is still being decoded.
    if (!hasHeard && !streams.some((stream) => stream?.readableLength)) streams.forEach((stream) => stream?.destroy())
    hasHeard = false
  }

  process.on('error', (error) => emitter.emit('error', error))
  process.on('exit', async (code, signal) => {
    hasHeard = false
    // Node runs timers before it reads streams. With `setImmediate`, output that has arrived during a busy second is read first.
    const quietTimer = setInterval(() => setImmediate(giveUpIfQuiet), QUIET_TIME)
    await allRead
    clearInterval(quietTimer)
    const { crashReport, crashReportLocation, isLeft } = output
    let end = { code, signal }
    // The game exits with 0 even after some crashes, and a server does so after every crash.
    if (crashReport || crashReportLocation) end.code ||= 1
    // Graphics drivers can crash while the window closes. The user has left the game then, and the world is saved.
    else if (isLeft) end = { code: 0, signal: null }
    emitter.emit('minecraft-exit', { ...end, crashReport, crashReportLocation })
  })
  return emitter
}
