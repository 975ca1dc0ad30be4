/** Whether all tests run at once, which makes everything slower. */
export const isBusy = !!process.env.ALL_TESTS

/** Timeout for a condition, in ms. Shorter than the test's own timeout, so that the failure names the condition. */
export const LONGEST_WAIT = isBusy ? 50_000 : 5000

/** Timeout for something to appear in a window, in ms. Always long for benchmarks and pictures. */
export const LONGEST_STEP = isBusy || !process.env.VITEST ? 60_000 : 10_000
