/** Size of the drawn landscape, in blocks. */
export const WIDTH = 160
export const HEIGHT = 40

/** Creates a random generator for numbers from 0 to 1. The same text gives the same numbers. */
function createRandom(text: string): () => number {
  let state = 0
  for (const character of text) state = Math.imul(state ^ character.codePointAt(0)!, 0x01000193)
  return () => {
    state = Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x6d2b79f5
    return (state >>> 8) / 2 ** 24
  }
}

/**
 * Creates hills of blocks. The same name gives the same hills.
 * @returns an SVG path for each layer, the farthest first
 */
export function createLandscape(name: string): string[] {
  const roll = createRandom(name)
  return [24, 15, 7].map((ground) => {
    // The sum of waves of different lengths looks more natural than a single one.
    const waves = [60, 27, 11].map((length) => ({ length: length * (0.8 + roll() * 0.4), start: roll() * length, height: length / 14 }))
    const getTop = (column: number) =>
      waves.reduce((top, { length, start, height }) => top - height * Math.sin(((column + start) / length) * 2 * Math.PI), HEIGHT - ground)
    const steps = Array.from({ length: WIDTH }, (_, column) => `V${Math.round(getTop(column))}h1`)
    return `M0 ${HEIGHT}${steps.join('')}V${HEIGHT}z`
  })
}
