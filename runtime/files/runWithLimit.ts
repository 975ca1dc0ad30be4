/** Number of items that each call works on at once. */
const CONCURRENCY = 8

/**
 * Works on all items, such as files, and on those that `work` returns, such as the content of a folder. Only a few at once, so
 * that other file operations need not wait. After an error, no more work begins, and the promise rejects once the running work has
 * ended.
 */
export function runWithLimit<Item>(items: Item[], work: (item: Item) => Promise<Item[] | void>): Promise<void> {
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
