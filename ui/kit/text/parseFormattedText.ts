/** Text in Minecraft's format. The texts in `extra` come after `text`, and inherit its style. */
export interface TextComponent extends Partial<TextStyle> {
  text: string
  extra?: TextComponent[]
}

interface TextStyle {
  color: string
  bold: boolean
  italic: boolean
  underlined: boolean
  strikethrough: boolean
  obfuscated: boolean
}

const PLAIN = { bold: false, italic: false, underlined: false, strikethrough: false, obfuscated: false }

/** Minecraft's colours: the character after "§" in the older format, the name in the newer one, and the RGB value. */
const COLORS = [
  ['0', 'black', '#000000'],
  ['1', 'dark_blue', '#0000AA'],
  ['2', 'dark_green', '#00AA00'],
  ['3', 'dark_aqua', '#00AAAA'],
  ['4', 'dark_red', '#AA0000'],
  ['5', 'dark_purple', '#AA00AA'],
  ['6', 'gold', '#FFAA00'],
  ['7', 'gray', '#AAAAAA'],
  ['8', 'dark_gray', '#555555'],
  ['9', 'blue', '#5555FF'],
  ['a', 'green', '#55FF55'],
  ['b', 'aqua', '#55FFFF'],
  ['c', 'red', '#FF5555'],
  ['d', 'light_purple', '#FF55FF'],
  ['e', 'yellow', '#FFFF55'],
  ['f', 'white', '#FFFFFF'],
] as const

const CODES: Record<string, Partial<TextStyle>> = {
  ...Object.fromEntries(COLORS.map(([code, color]) => [code, { color }])),
  k: { obfuscated: true },
  l: { bold: true },
  m: { strikethrough: true },
  n: { underlined: true },
  o: { italic: true },
  r: { ...PLAIN, color: undefined },
}

/**
 * Maximum number of parts in a formatted text, and of levels in which parts are nested. Authors of mods write these texts, and a huge one
 * would freeze the page.
 */
const MAX_RUNS = 1000
const MAX_DEPTH = 32

/** Parses Minecraft's older format, in which "§" and a character set the style of the text after them. */
export function parseFormattedText(text: string): TextComponent {
  const start = text.indexOf('§')
  if (start === -1) return { text }

  const extra: TextComponent[] = []
  let style: Partial<TextStyle> = PLAIN
  // Matches "§" with any character, a "§" at the end of the text, or the text up to the next "§".
  for (const [run, code] of text.slice(start).matchAll(/§(.)|§|[^§]+/gsu)) {
    if (extra.length === MAX_RUNS) break
    if (code) style = { ...style, ...CODES[code.toLowerCase()] }
    else extra.push({ ...style, text: run })
  }
  return { text: text.slice(0, start), extra }
}

export const removeFormat = (text: string) => text.replaceAll(/§./gsu, '')

/** Reads Minecraft's newer JSON format. Parts with a wrong type are tolerated, and the texts of an array are joined. */
export function readTextComponent(source: object): TextComponent {
  let left = MAX_RUNS

  function read(part: unknown, depth: number): TextComponent {
    if (typeof part !== 'object' || !part) {
      const run = parseFormattedText(String(part ?? ''))
      left -= run.extra?.length ?? 0
      return run
    }
    const { text, extra, ...style }: Partial<TextComponent> = Array.isArray(part) ? { extra: part } : part
    const children: TextComponent[] = []
    if (Array.isArray(extra) && depth < MAX_DEPTH) {
      for (const child of extra) {
        if (left-- <= 0) break
        children.push(read(child, depth + 1))
      }
    }
    return { ...style, text: typeof text === 'object' ? '' : String(text ?? ''), extra: children }
  }
  return read(source, 0)
}

const COLOR_VALUES = new Map<string | undefined, string>(COLORS.map(([, name, value]) => [name, value]))

/** Returns the CSS for a formatted text. `TextRun.vue` uses `--text-color`. Text that is both struck through and underlined is only underlined. */
export function getTextStyle({ color, bold, italic, underlined, strikethrough }: TextComponent) {
  return {
    '--text-color': COLOR_VALUES.get(color),
    fontWeight: bold ? 'bold' : undefined,
    textDecoration: underlined ? 'underline' : strikethrough ? 'line-through' : undefined,
    fontStyle: italic ? 'italic' : undefined,
  }
}
