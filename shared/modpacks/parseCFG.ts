const ESCAPED: Record<string, string> = { n: '\n', r: '\r', t: '\t' }

/** Resolves escape sequences in a value of `instance.cfg`. Characters outside ASCII are stored as character codes, such as "\xf6". */
const unescapeSigns = (value: string) =>
  value.replace(/\\(?:x([\da-fA-F]{1,4})|(.))/g, (_, code, sign) => (code ? String.fromCharCode(Number.parseInt(code, 16)) : (ESCAPED[sign] ?? sign)))

/** Parses the lines "key=value" of an `instance.cfg`. Values may be quoted and contain escape sequences. */
export function parseCFG(text: string): Record<string, string> {
  const entries = text.split('\n').flatMap((line) => {
    const [, key, value] = /^([^=]*)(?:=(.*))?$/.exec(line.trim())!
    return key ? [[key, unescapeSigns(value?.replace(/^"(.*)"$/, '$1') ?? '')] as const] : []
  })
  return Object.fromEntries(entries)
}
