const ESCAPED: Record<string, string> = { n: '\n', r: '\r', t: '\t' }

/** Reads the lines "key=value" of an `instance.cfg`. Values may stand in quotes, with some signs escaped. */
export function parseCFG(text: string): Record<string, string> {
  const entries = text.split('\n').flatMap((line) => {
    const [, key, value] = /^([^=]*)(?:=(.*))?$/.exec(line.trim())!
    return key ? [[key, value?.replace(/^"(.*)"$/, '$1').replace(/\\(.)/g, (_, sign) => ESCAPED[sign] ?? sign) ?? ''] as const] : []
  })
  return Object.fromEntries(entries)
}
