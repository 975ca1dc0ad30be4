/** Reads a file that a Java program wrote: a name, "=" and a value on each line, with some characters escaped. */
export function parseProperties(text: string): Record<string, string> {
  const lines = text.split('\n').filter((line) => line.includes('=') && !/^\s*[#!]/.test(line))
  return Object.fromEntries(
    lines.map((line) => {
      const end = line.indexOf('=')
      return [line.slice(0, end).trim(), unescapeValue(line.slice(end + 1).trim())]
    }),
  )
}

function unescapeValue(value: string): string {
  return value.replace(/\\(?:u([0-9a-f]{4})|(.))/gi, (_escape, code, character) =>
    code ? String.fromCharCode(parseInt(code, 16)) : character)
}
