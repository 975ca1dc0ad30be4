import { setOptionLines } from './optionLines.ts'

/** Parses a Java properties file: a name, "=" and a value on each line, with some characters escaped. */
export function parseProperties(text: string): Record<string, string> {
  const lines = text.split('\n').filter((line) => line.includes('=') && !/^\s*[#!]/.test(line))
  return Object.fromEntries(
    lines.map((line) => {
      const end = line.indexOf('=')
      return [line.slice(0, end).trim(), unescapeValue(line.slice(end + 1).trim())]
    }),
  )
}

/** Changes properties in the text of a Java properties file, and keeps all other lines. Undefined removes a property. */
export function setProperties(text: string, values: Record<string, string | undefined>): string {
  const escaped = Object.entries(values).map(([name, value]) => [name, value === undefined ? undefined : escapeValue(value)])
  return setOptionLines(text, '=', Object.fromEntries(escaped))
}

const CONTROLS: Record<string, string> = { n: '\n', r: '\r', t: '\t', f: '\f' }

function unescapeValue(value: string): string {
  return value.replace(/\\(?:u([0-9a-f]{4})|(.))/gi, (_escape, code, character) =>
    code ? String.fromCharCode(parseInt(code, 16)) : (CONTROLS[character] ?? character),
  )
}

/** Escapes all characters except ASCII, as some Java programs read properties files as Latin-1. */
function escapeValue(value: string): string {
  return value.replace(/\\|[^\x20-\x7e]/g, (character) => (character === '\\' ? '\\\\' : `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`))
}
