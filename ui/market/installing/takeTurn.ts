import { until } from '@vueuse/core'
import { reactive, shallowReactive } from 'vue'
import { failures } from '../../shell/tasks/keepWindowFor.ts'

/**
 * Runs an installation into an instance after the earlier ones.
 * @param path path of the instance
 * @param isSeen whether the installed files are in the page's list, so that the next installation can start
 */
export type TakeTurn = <Result>(path: string, install: () => Promise<Result>, isSeen: (result: Result) => boolean) => Promise<Result>

/** Timeout, in ms, for installed files to appear in the page's list. Then the next installation starts anyway. */
const ARRIVAL = 3000

// Both maps are kept outside of pages, which may close during an installation. The keys are the instances' paths.

/** The last installation into each instance, until it has ended. */
const latest = shallowReactive(new Map<string, Promise<unknown>>())
/** Number of installations into each instance that run, wait for another one, or still look for dependencies. */
const underWay = reactive(new Map<string, number>())

/** Paths of the instances into which files are being installed. */
export const listTurns = () => [...latest.keys()]

export const isInstallUnderWay = (path: string) => underWay.has(path)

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
 * Runs the installations into an instance one after another. Each has to see the files of the one before, or it would install
 * another version of the same library.
 * @param goOn resumes a paused installation, as the new one would wait for it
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
