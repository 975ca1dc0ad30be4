// Colours in themes are written as #rrggbb, or as #rrggbbaa if they may be transparent.

export const withAlpha = (color: string) => (color.length === 7 ? `${color}FF` : color)

export const isSameColor = (one: string, other: string) => withAlpha(one).toLowerCase() === withAlpha(other).toLowerCase()

const readChannel = (text: string, start: number) => parseInt(text.slice(start, start + 2), 16)

/** Whether white text is easier to read on a colour than black text. */
export function isDark(color: string): boolean {
  const [red, green, blue] = [1, 3, 5].map((start) => readChannel(color, start))
  return 0.299 * red! + 0.587 * green! + 0.114 * blue! < 128
}

/** Returns the opaque colour that a transparent colour has in front of the colour `ground`. */
export function layOver(ground: string, color: string): string {
  const alpha = readChannel(withAlpha(color), 7) / 255
  const mixed = [1, 3, 5].map((start) => Math.round(readChannel(color, start) * alpha + readChannel(ground, start) * (1 - alpha)))
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}
