const STEP = 1000

/** Writes how often something was fetched or liked: as it is below a thousand, and above like "1.23M". */
export function getCountText(count: number): string {
  if (count < STEP) return String(count)
  const power = count < STEP ** 2 ? 1 : count < STEP ** 3 ? 2 : 3
  return (count / STEP ** power).toFixed(2) + 'KMG'[power - 1]
}
