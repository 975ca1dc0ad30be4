import { execFile } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'

/** How long a game may take to end by itself, in milliseconds. */
const GRACE = 10_000
const INTERVAL = 500

/**
 * Ends a program with all that it has started, as with a profiler in front of the game: alone, it would leave the game
 * running unseen. What hangs is ended by force in the end.
 */
export async function endGroup(pid: number, isForced = false): Promise<void> {
  if (!isForced) {
    sendEnd(pid, false)
    for (let waited = 0; waited < GRACE; waited += INTERVAL) {
      await sleep(INTERVAL, undefined, { ref: false })
      if (!isRunning(pid)) return
    }
  }
  sendEnd(pid, true)
}

// Games are started apart from the launcher, so that each leads a group of its own. Windows knows no groups, but trees.
const isWindows = process.platform === 'win32'

function sendEnd(pid: number, isForced: boolean) {
  if (isWindows) execFile('taskkill', ['/PID', String(pid), '/T', ...(isForced ? ['/F'] : [])], { windowsHide: true }, () => {})
  else signalGroup(pid, isForced ? 'SIGKILL' : 'SIGTERM')
}

const isRunning = (pid: number) => signalGroup(isWindows ? -pid : pid, 0)

/** Whether there is somebody left to hear it. */
function signalGroup(pid: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-pid, signal)
  } catch {
    return false
  }
}
