/** How much is done at once for one caller. */
const CONCURRENCY = 8

/**
 * Does the work for each item, and for those that the work itself gives, such as what lies in a folder. Only a few are under
 * way at once, so that whoever wants a single file copied or deleted meanwhile waits for those, and not for thousands. After a
 * failure no more work begins, and the call fails once none goes on.
 */
export function workOff<Item>(items: Item[], work: (item: Item) => Promise<Item[] | void>): Promise<void> {
  const waiting = [...items]
  const failures: unknown[] = []
  let running = 0
  return new Promise((resolve, reject) => {
    const goOn = () => {
      while (running < CONCURRENCY && waiting.length > 0 && failures.length === 0) {
        running++
        work(waiting.pop()!)
          .then((more) => more?.forEach((item) => waiting.push(item)))
          .catch((error) => failures.push(error))
          .finally(() => {
            running--
            goOn()
          })
      }
      if (running > 0) return
      if (failures.length > 0) reject(failures[0])
      else resolve()
    }
    goOn()
  })
}
