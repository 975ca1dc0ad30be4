import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { Launcher } from '../driver/Launcher.ts'

/** Environment variables with which a launcher measures how long its main process was blocked. */
export const WATCH_STALLS = { NODE_OPTIONS: `--import ${join(import.meta.dirname, 'watchStalls.mjs')}` }

/** Returns the longest time for which the launcher's main process was blocked since the last call, in ms. */
export async function readLongestStall(launcher: Launcher): Promise<number> {
  const known = launcher.output.length
  process.kill(launcher.pid, 'SIGUSR2')
  for (;;) {
    const [, stall] = /Longest stall: (\d+) ms/.exec(launcher.output.slice(known)) ?? []
    if (stall) return Number(stall)
    await setTimeout(10)
  }
}
