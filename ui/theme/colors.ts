// Colours as themes write them: #rrggbb or, for those that something may shine through, #rrggbbaa.

/** Writes out that nothing shines through a colour. */
export const withAlpha = (color: string) => (color.length === 7 ? `${color}FF` : color)

export const isSameColor = (one: string, other: string) => withAlpha(one).toLowerCase() === withAlpha(other).toLowerCase()

const readChannel = (text: string, start: number) => parseInt(text.slice(start, start + 2), 16)

/** Whether white can be read on a colour, rather than black. */
export function isDark(color: string): boolean {
  const [red, green, blue] = [1, 3, 5].map((start) => readChannel(color, start))
  return 0.299 * red! + 0.587 * green! + 0.114 * blue! < 128
}

/** What a colour looks like on a ground that shines through it. */
export function layOver(ground: string, color: string): string {
  const alpha = readChannel(withAlpha(color), 7) / 255
  const mixed = [1, 3, 5].map((start) => Math.round(readChannel(color, start) * alpha + readChannel(ground, start) * (1 - alpha)))
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}
