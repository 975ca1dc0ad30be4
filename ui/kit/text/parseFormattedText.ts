/** A text of the game with its style. The texts in `extra` follow it; some have a style of their own. */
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

/** The game's colours: by the digit that stands for each in old texts, its name in new ones, and how it looks. */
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

/** Strangers write the texts of packs and mods. One with a million parts, or with parts in parts without end, would hold up the page. */
const MAX_RUNS = 1000
const MAX_DEPTH = 32

/** Reads a text in which "§" and a character set the style of what follows, as the game's older texts do. */
export function parseFormattedText(text: string): TextComponent {
  const start = text.indexOf('§')
  if (start === -1) return { text }

  const extra: TextComponent[] = []
  let style: Partial<TextStyle> = PLAIN
  // A sign with its character, whatever that is; a sign at the very end; or the text up to the next sign.
  for (const [run, code] of text.slice(start).matchAll(/§(.)|§|[^§]+/gsu)) {
    if (extra.length === MAX_RUNS) break
    if (code) style = { ...style, ...CODES[code.toLowerCase()] }
    else extra.push({ ...style, text: run })
  }
  return { text: text.slice(0, start), extra }
}

/** Leaves out what sets a style, where only words are shown. */
export const removeFormat = (text: string) => text.replaceAll(/§./gsu, '')

/** Reads the game's newer form, in which any part may be missing or of another kind. A list stands for its texts, one after the other. */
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

/** How a text looks; `TextRun.vue` draws its colour. A text that is both struck through and underlined is only underlined. */
export function getTextStyle({ color, bold, italic, underlined, strikethrough }: TextComponent) {
  return {
    '--text-color': COLOR_VALUES.get(color),
    fontWeight: bold ? 'bold' : undefined,
    textDecoration: underlined ? 'underline' : strikethrough ? 'line-through' : undefined,
    fontStyle: italic ? 'italic' : undefined,
  }
}
