import { until } from '@vueuse/core'
import { reactive, shallowReactive } from 'vue'
import { failures } from '../../shell/tasks/keepWindowFor.ts'

/** @param isSeen whether the page knows of what was installed */
export type TakeTurn = <Result>(path: string, install: () => Promise<Result>, isSeen: (result: Result) => boolean) => Promise<Result>

/** Long enough for the page to hear of new files, in milliseconds. */
const ARRIVAL = 3000

// Pages come and go while installations run. Both by the path of the instance.

/** The last installation, while it or one before it goes on. */
const latest = shallowReactive(new Map<string, Promise<unknown>>())
/** How many installations go on, wait for their turn, or find out what to install. */
const underWay = reactive(new Map<string, number>())

/** The paths of the instances into which something is being installed. */
export const listTurns = () => [...latest.keys()]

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
    const last = end.catch(() => failures.value++).finally(() => latest.get(path) === last && latest.delete(path))
    latest.set(path, last)
    return turn
  }
