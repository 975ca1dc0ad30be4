/**
 * Changes options in a text with a name and a value on each line. New options are appended.
 * @param values new text of each value. Undefined removes the line
 */
export function setOptionLines(text: string, separator: ':' | '=', values: Record<string, string | undefined>): string {
  const added = new Map(Object.entries(values))
  const lines = text.split(/(?<=\n)/).map((line) => {
    const name = line.slice(0, Math.max(line.indexOf(separator), 0)).trim()
    if (!Object.hasOwn(values, name)) return line
    added.delete(name)
    return toLine(name, separator, values[name])
  })
  const kept = lines.join('')
  const end = kept && !kept.endsWith('\n') ? '\n' : ''
  return kept + end + [...added].map(([name, value]) => toLine(name, separator, value)).join('')
}

const toLine = (name: string, separator: string, value: string | undefined) => (value === undefined ? '' : `${name}${separator}${value}\n`)
