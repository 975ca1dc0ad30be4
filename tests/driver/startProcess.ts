import { spawn, type SpawnOptions } from 'node:child_process'
import { readFile, readdir } from 'node:fs/promises'

/** Starts a program that ends with this process, however this process ends. */
export function startProcess(program: string, args: string[], options: SpawnOptions) {
  return spawn('setpriv', ['--pdeathsig', 'KILL', program, ...args], options)
}

/** Ends every program that was started with this home folder, by whomever. */
export async function endProcessesOf(home: string) {
  for (const entry of await readdir('/proc')) {
    if (!/^\d+$/.test(entry)) continue
    const environment = await readFile(`/proc/${entry}/environ`, 'utf8').catch(() => '')
    if (environment.split('\0').includes(`HOME=${home}`)) kill(Number(entry))
  }
}

function kill(pid: number) {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // It has ended by itself.
  }
}
