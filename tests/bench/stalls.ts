import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { Launcher } from '../driver/Launcher.ts'

/** With these variables, a launcher can tell how long its main process stood still. */
export const WATCH_STALLS = { NODE_OPTIONS: `--import ${join(import.meta.dirname, 'watchStalls.mjs')}` }

/** Gives the longest time for which the launcher has answered nobody since this was last asked, in milliseconds. */
export async function readLongestStall(launcher: Launcher): Promise<number> {
  const known = launcher.output.length
  process.kill(launcher.pid, 'SIGUSR2')
  for (;;) {
    const [, stall] = /Longest stall: (\d+) ms/.exec(launcher.output.slice(known)) ?? []
    if (stall) return Number(stall)
    await setTimeout(10)
  }
}
