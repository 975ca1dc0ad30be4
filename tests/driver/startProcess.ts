import { spawn, type SpawnOptions } from 'node:child_process'
import { readFile, readdir } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { isWine, startWindowsProcess } from '../wine/driver.ts'

/** Starts a program that is killed when this process ends, even after a crash. */
export function startProcess(program: string, args: string[], options: SpawnOptions) {
  if (isWine) return startWindowsProcess(program, args, options)
  return spawn('setpriv', ['--pdeathsig', 'KILL', program, ...args], options)
}

/** Ends all processes that use this home folder, no matter which process started them. */
export async function endProcessesOf(home: string) {
  // The search for processes is repeated, as one may start another while it ends.
  for (let pids = await findProcessesOf(home); pids.length > 0; pids = await findProcessesOf(home)) {
    pids.forEach(kill)
    await sleep(10)
  }
}

async function findProcessesOf(home: string): Promise<number[]> {
  const pids = (await readdir('/proc')).map(Number).filter((pid) => pid > 0)
  const names = (pid: number, file: string) =>
    readFile(`/proc/${pid}/${file}`, 'utf8').then(
      (text) => text.includes(home),
      () => false,
    )
  // Some processes of browsers overwrite their environment variables, but their arguments contain the home folder.
  const isOfHome = async (pid: number) => (await names(pid, 'environ')) || (await names(pid, 'cmdline'))
  const answers = await Promise.all(pids.map(isOfHome))
  return pids.filter((_pid, index) => answers[index])
}

function kill(pid: number) {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // The process ended before the signal was sent.
  }
}
