/** Makes a text one word of the command in a Linux desktop entry, which has rules of its own for blanks and signs. */
export function quoteForDesktopEntry(word: string): string {
  // Some simple desktops know nothing of quotes.
  if (/^[\w./:=@+-]+$/.test(word)) return word
  const quoted = `"${word.replace(/["`$\\]/g, '\\$&')}"`.replaceAll('%', '%%')
  // The whole line is read once more as a text, which has escapes too.
  return quoted.replaceAll('\\', '\\\\').replaceAll('\n', '\\n')
}
