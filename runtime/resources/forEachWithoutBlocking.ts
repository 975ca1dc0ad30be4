import { setImmediate } from 'node:timers/promises'

/** Time, in ms, for which the main process may be blocked without a noticeable delay. */
const TURN = 5

/** Works on one item after another. In between, the event loop can answer the windows. */
export async function forEachWithoutBlocking<Item>(items: Item[], work: (item: Item) => Promise<unknown>): Promise<void> {
  let begin = performance.now()
  for (const item of items) {
    await work(item)
    if (performance.now() - begin < TURN) continue
    await setImmediate()
    begin = performance.now()
  }
}
