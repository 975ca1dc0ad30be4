/** Whether all tests run at once. The machine is busy then, and takes long for what is there at once elsewhere. */
export const isBusy = !!process.env.ALL_TESTS

/** What never comes still fails with its own words, before the test's limit: soon for whoever works on one test. */
export const LONGEST_WAIT = isBusy ? 50_000 : 5000

/** The same for what a window is to show. Whoever takes pictures or measures is no test, and in no hurry. */
export const LONGEST_STEP = isBusy || !process.env.VITEST ? 60_000 : 10_000
