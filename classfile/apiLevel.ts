/** The levels of the visitors' interface. What the fifth added fails on a visitor of the fourth. */
export const API_LEVEL_4 = 4 << 16
export const API_LEVEL_5 = 5 << 16

export function checkLevel(api: number): void {
  if (api !== API_LEVEL_4 && api !== API_LEVEL_5) throw new Error()
}

export function requireLevel5(api: number): void {
  if (api < API_LEVEL_5) throw new Error()
}
