/** A server can send millions of damaged packets; what is wrong with them shows in the first few. */
const MAX_REPORTS = 50

/** Writes to the terminal, but not without end. */
export function createReporter() {
  let reports = 0
  return (...lines: unknown[]) => {
    if (reports++ < MAX_REPORTS) for (const line of lines) console.error(line)
  }
}
