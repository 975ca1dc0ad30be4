export function formatDesktopEntry(values: Record<string, string>): string {
  const escape = (text: string) => text.replaceAll('\\', '\\\\').replaceAll('\n', '\\n').replaceAll('\r', '\\r')
  const lines = Object.entries(values).map(([name, value]) => `${name}=${escape(value)}`)
  return ['[Desktop Entry]', 'Type=Application', ...lines, ''].join('\n')
}

/** The value of "Exec": a command with the quoting rules of desktop entries. */
export function formatCommand(words: string[]): string {
  // Words are quoted only where necessary, since some simple desktops do not understand quotes.
  const quote = (word: string) => (/^[\w./:=@+-]+$/.test(word) ? word : `"${word.replace(/["`$\\]/g, '\\$&')}"`)
  return words.map((word) => quote(word).replaceAll('%', '%%')).join(' ')
}
