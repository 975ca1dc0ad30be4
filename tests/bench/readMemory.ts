import { readFile } from 'node:fs/promises'

/** What a process holds, in MB. */
export async function readMemory(pid: number): Promise<number> {
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(await readFile(`/proc/${pid}/status`, 'utf8'))!
  return Number(kilobytes) / 1024
}
