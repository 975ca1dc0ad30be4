import { runProgram } from '#host/system/runProgram'

/**
 * Ends a program with all that it has started, as with a profiler in front of the game: alone, it would leave the game
 * running unseen. Only force ends what hangs, but it also ends what is still saving a world.
 * @returns whether it could be asked: Windows does so by closing windows, and a game that is loading has none yet
 */
export async function endGroup(pid: number, isForced: boolean): Promise<boolean> {
  if (process.platform === 'win32') {
    // Windows knows no groups, but trees.
    const args = ['/PID', String(pid), '/T', ...(isForced ? ['/F'] : [])]
    return (await runProgram('taskkill', args)).code === 0
  }
  try {
    // Games are started apart from the launcher, so that each leads a group of its own.
    process.kill(-pid, isForced ? 'SIGKILL' : 'SIGTERM')
  } catch {
    // It has just ended.
  }
  return true
}
