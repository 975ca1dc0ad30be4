/** No game starts with fewer megabytes. Who types less means gigabytes. */
export const LEAST_MEMORY = 64

/** How much memory the player means, in megabytes. */
export function toMegabytes(typed: number): number {
  // "4,096" is no fraction: the sign stands between the thousands.
  const unit = /\.\d{3}$/.test(`${typed}`) ? 1000 : 1024
  return Math.round(typed < LEAST_MEMORY ? typed * unit : typed)
}
