/**
 * Runs in the launcher's page. Returns when the window showed its background, and when it showed the name of the selected
 * instance, the page's largest element. Both are in ms since 1970.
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
