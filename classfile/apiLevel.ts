/** Levels of the visitor API. Methods that level 5 has added throw for a visitor of level 4. */
export const API_LEVEL_4 = 4 << 16
export const API_LEVEL_5 = 5 << 16

export function checkLevel(api: number): void {
  if (api !== API_LEVEL_4 && api !== API_LEVEL_5) throw new Error()
}

export function requireLevel5(api: number): void {
  if (api < API_LEVEL_5) throw new Error()
}
