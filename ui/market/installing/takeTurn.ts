import { until } from '@vueuse/core'
import { reactive } from 'vue'

/** @param isSeen whether the page knows of what was installed */
export type TakeTurn = <Result>(path: string, install: () => Promise<Result>, isSeen: (result: Result) => boolean) => Promise<Result>

/** Long enough for the page to hear of new files, in milliseconds. */
const ARRIVAL = 3000

// Pages come and go while installations run. Both by the path of the instance.

/** The last installation. */
const latest = new Map<string, Promise<unknown>>()
/** How many installations run, prepare themselves or wait for their turn. */
const underWay = reactive(new Map<string, number>())

/** Those of all instances that have taken their turn and have not had it, and how many have failed. */
export const turns = reactive({ open: 0, failed: 0 })

/** Whether somebody has still to get what they have clicked. */
export const isInstallUnderWay = (path: string) => underWay.has(path)

/** Counts an installation from the click to its end. */
export async function countInstall<Result>(path: string, install: Promise<Result>): Promise<Result> {
  underWay.set(path, (underWay.get(path) ?? 0) + 1)
  try {
    return await install
  } finally {
    const others = underWay.get(path)! - 1
    if (others) underWay.set(path, others)
    else underWay.delete(path)
  }
}

/**
 * Has the installations into an instance wait for each other: each must see what the one before has brought, or it brings
 * another version of the same library.
 * @param goOn resumes what the player has paused there. Whoever installs more would wait for it, and wants both.
 */
export const createTurns = (goOn: (path: string) => unknown): TakeTurn =>
  function takeTurn(path, install, isSeen) {
    goOn(path)
    const turn = (latest.get(path) ?? Promise.resolve()).then(install)
    const end = turn.then((result) => until(() => isSeen(result)).toBe(true, { timeout: ARRIVAL }))
    latest.set(path, end.catch(() => {}))
    turns.open++
    turn.catch(() => turns.failed++).finally(() => turns.open--)
    return turn
  }
