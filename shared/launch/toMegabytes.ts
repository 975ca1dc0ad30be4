/** Smallest amount of memory for a game, in megabytes. A smaller number is taken as gigabytes. */
export const LEAST_MEMORY = 64

/** Converts an amount of memory that the user typed, in gigabytes or megabytes, to megabytes. */
export function toMegabytes(typed: number): number {
  // Three decimals come from a thousands separator: "4,096" means 4096 MB.
  const unit = /\.\d{3}$/.test(`${typed}`) ? 1000 : 1024
  return Math.round(typed < LEAST_MEMORY ? typed * unit : typed)
}
