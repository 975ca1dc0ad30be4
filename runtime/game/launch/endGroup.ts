import { execFile } from 'node:child_process'

/**
 * Ends a program with all that it has started, as with a profiler in front of the game: alone, it would leave the game
 * running unseen. Only force ends what hangs, but it also ends what is still saving a world.
 */
export function endGroup(pid: number, isForced: boolean) {
  if (process.platform === 'win32') {
    // Windows knows no groups, but trees.
    execFile('taskkill', ['/PID', String(pid), '/T', ...(isForced ? ['/F'] : [])], { windowsHide: true }, () => {})
    return
  }
  try {
    // Games are started apart from the launcher, so that each leads a group of its own.
    process.kill(-pid, isForced ? 'SIGKILL' : 'SIGTERM')
  } catch {
    // It has just ended.
  }
}
