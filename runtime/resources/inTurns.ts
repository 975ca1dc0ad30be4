import { setImmediate } from 'node:timers/promises'

/** So many milliseconds, nobody notices. */
const TURN = 5

/** Does the work on each item, one after the other. Whenever it takes longer, the windows get their answers in between. */
export async function inTurns<Item>(items: Item[], work: (item: Item) => Promise<unknown>): Promise<void> {
  let begin = performance.now()
  for (const item of items) {
    await work(item)
    if (performance.now() - begin < TURN) continue
    await setImmediate()
    begin = performance.now()
  }
}
