/** Reads the lines "key=value" of an `instance.cfg`. Values may stand in quotes. */
export function parseCFG(text: string): Record<string, string> {
  const entries = text.split('\n').flatMap((line) => {
    const [, key, value] = /^([^=]*)(?:=(.*))?$/.exec(line.trim())!
    return key ? [[key, value?.replace(/^"(.*)"$/, '$1') ?? ''] as const] : []
  })
  return Object.fromEntries(entries)
}
