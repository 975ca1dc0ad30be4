/**
 * Runs in the page. Returns the times at which the window showed its empty background, and at which the page showed the name of the
 * selected instance, its largest element. Both are in ms since 1970.
 */
export function getFirstPageTimes() {
  return new Promise<{ window: number; instance: number }>((resolve) => {
    const observer = new PerformanceObserver((list) => {
      const entries = list.getEntries() as (PerformanceEntry & { element?: Element })[]
      const name = entries.find(({ element }) => element?.tagName === 'H1')
      const [ground] = performance.getEntriesByName('first-paint')
      if (name) resolve({ window: performance.timeOrigin + ground.startTime, instance: performance.timeOrigin + name.startTime })
    })
    observer.observe({ type: 'largest-contentful-paint', buffered: true })
  })
}
