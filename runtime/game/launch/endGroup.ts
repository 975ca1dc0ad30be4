import { runProgram } from '#host/system/runProgram'

/**
 * Ends a program and its child processes, such as the game behind a profiler. Without force, the game can still save its world.
 * @returns whether the program was asked. Windows can only ask programs with a window, which a loading game lacks
 */
export async function endGroup(pid: number, isForced: boolean): Promise<boolean> {
  if (process.platform === 'win32') {
    // Windows has no process groups. With /T, `taskkill` ends all child processes.
    const args = ['/PID', String(pid), '/T', ...(isForced ? ['/F'] : [])]
    return (await runProgram('taskkill', args)).code === 0
  }
  try {
    // The launcher starts games detached, so each game leads its own process group.
    process.kill(-pid, isForced ? 'SIGKILL' : 'SIGTERM')
  } catch {
    // The program to be ended has just exited by itself.
  }
  return true
}
