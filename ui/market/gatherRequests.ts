import { ExplainedFailure } from '../shell/notifications/ExplainedFailure.ts'

/** Time, in ms, during which single requests are collected to be sent as one. A page renders all rows of a list within it. */
const MOMENT = 20

interface Waiting<Item> {
  resolve(item: Item): void
  reject(reason: unknown): void
}

/**
 * Combines requests for single items into one, such as those from the rows of a list.
 * @param fetchOne used when only one item was requested
 * @param find finds an item in the answer of `fetchMany`
 */
export function gatherRequests<Id, Item>(
  fetchOne: (id: Id) => Promise<Item>,
  fetchMany: (ids: Id[]) => Promise<Item[]>,
  find: (items: Item[], id: Id) => Item | undefined,
): (id: Id) => Promise<Item> {
  let waiting = new Map<Id, Waiting<Item>[]>()

  async function send() {
    const gathered = waiting
    waiting = new Map()
    const ids = [...gathered.keys()]
    const asked = ids.length === 1 ? fetchOne(ids[0]!).then((item) => [item]) : fetchMany(ids)
    const items = await asked.catch((error) => {
      for (const { reject } of [...gathered.values()].flat()) reject(error)
    })
    if (!items) return
    for (const [id, requests] of gathered) {
      const item = ids.length === 1 ? items[0] : find(items, id)
      for (const { resolve, reject } of requests) item ? resolve(item) : reject(new ExplainedFailure('errors.NotFoundError', {}))
    }
  }

  return (id) =>
    new Promise((resolve, reject) => {
      if (!waiting.size) setTimeout(send, MOMENT)
      waiting.set(id, [...(waiting.get(id) ?? []), { resolve, reject }])
    })
}
