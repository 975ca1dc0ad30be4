/**
 * Runs in the page. Gives the moments at which the window came up, with nothing but its ground, and at which the page
 * showed the selected instance, whose name is the largest thing on it.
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
