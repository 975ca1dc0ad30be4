import { runProgram } from '#host/system/runProgram'

/**
 * Ends a program and all processes that it has started, such as the game behind a profiler. Without force, a game can still save
 * its world, but a program that hangs does not end.
 * @returns whether the program has received the request. On Windows, only programs with a window do, which a loading game lacks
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
    // The program has just ended.
  }
  return true
}
