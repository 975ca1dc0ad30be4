/** Maximum number of reported errors. A server can send millions of damaged packets, but the first few show what is wrong. */
const MAX_REPORTS = 50

/** Returns a function that writes errors to the terminal until the limit is reached. */
export function createReporter() {
  let reports = 0
  return (...lines: unknown[]) => {
    if (reports++ < MAX_REPORTS) for (const line of lines) console.error(line)
  }
}
