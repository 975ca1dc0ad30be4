/** A busy machine takes long for what is there at once elsewhere. What never comes still fails with its own words, before the test's limit. */
export const LONGEST_WAIT = 50_000
