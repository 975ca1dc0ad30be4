import { until } from '@vueuse/core'
import { watch } from 'vue'
import { createPromiseSignal } from '#shared/util/promiseSignal'

/** @param isSeen whether the page knows of what was installed */
export type TakeTurn = <Result>(path: string, install: () => Promise<Result>, isSeen: (result: Result) => boolean) => Promise<Result>

/** Long enough for the page to hear of new files, in milliseconds. */
const ARRIVAL = 3000

/** The last installation of each instance, by its path. Pages come and go while it runs. */
const latest = new Map<string, Promise<unknown>>()

/**
 * Has the installations into an instance wait for each other: each must see what the one before has brought, or it brings
 * another version of the same library.
 * @param isPaused whether the player has stopped what goes on there. Nothing waits for that: it makes way.
 */
export const createTurns = (isPaused: (path: string) => boolean): TakeTurn =>
  function takeTurn(path, install, isSeen) {
    const turn = waitFor(latest.get(path), () => isPaused(path)).then(install)
    const end = turn.then((result) => until(() => isSeen(result)).toBe(true, { timeout: ARRIVAL }))
    latest.set(path, end.catch(() => {}))
    return turn
  }

async function waitFor(earlier: Promise<unknown> | undefined, isPaused: () => boolean) {
  if (!earlier) return
  const pause = createPromiseSignal<void>()
  const stop = watch(isPaused, (value) => value && pause.resolve(), { immediate: true })
  await Promise.race([earlier, pause.promise])
  stop()
}
