import { spawn, type SpawnOptions } from 'node:child_process'
import { readFile, readdir } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { isWine, startWindowsProcess } from '../wine/driver.ts'

/** Starts a program that ends with this process, however this process ends. */
export function startProcess(program: string, args: string[], options: SpawnOptions) {
  if (isWine) return startWindowsProcess(program, args, options)
  return spawn('setpriv', ['--pdeathsig', 'KILL', program, ...args], options)
}

/** Ends every program that was started with this home folder, by whomever. */
export async function endProcessesOf(home: string) {
  // A program may start another one while it ends.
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
  // Some parts of browsers write over their environment, but keep the home folder in their arguments.
  const isOfHome = async (pid: number) => (await names(pid, 'environ')) || (await names(pid, 'cmdline'))
  const answers = await Promise.all(pids.map(isOfHome))
  return pids.filter((_pid, index) => answers[index])
}

function kill(pid: number) {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // It has ended by itself.
  }
}
