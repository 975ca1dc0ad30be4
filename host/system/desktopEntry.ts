/** The text of a Linux desktop entry, whose values may hold no line break of their own. */
export function formatDesktopEntry(values: Record<string, string>): string {
  const escape = (text: string) => text.replaceAll('\\', '\\\\').replaceAll('\n', '\\n').replaceAll('\r', '\\r')
  const lines = Object.entries(values).map(([name, value]) => `${name}=${escape(value)}`)
  return ['[Desktop Entry]', 'Type=Application', ...lines, ''].join('\n')
}

/** The value of "Exec": a command whose words have rules of their own for blanks and signs. */
export function formatCommand(words: string[]): string {
  // Some simple desktops know nothing of quotes.
  const quote = (word: string) => (/^[\w./:=@+-]+$/.test(word) ? word : `"${word.replace(/["`$\\]/g, '\\$&')}"`)
  return words.map((word) => quote(word).replaceAll('%', '%%')).join(' ')
}
