const STEP = 1000

/** Formats a number of downloads or followers. From a thousand on, it looks like "1.23M". */
export function getCountText(count: number): string {
  if (count < STEP) return String(count)
  const power = count < STEP ** 2 ? 1 : count < STEP ** 3 ? 2 : 3
  return (count / STEP ** power).toFixed(2) + 'KMG'[power - 1]
}
