/** Whether it is a script of Windows' command interpreter, which Windows starts only with that one's help. */
export const isBatchFile = (program: string) => process.platform === 'win32' && /\.(bat|cmd)$/i.test(program)

/** How the interpreter is told to run a batch file with these words. */
export function toShellCommand(words: string[]) {
  // The interpreter reads no more than 8191 letters, and the names of the jars alone can have as many. Java finds them here, too.
  const index = words.findIndex((word) => word === '-cp' || word === '-classpath')
  const variables = { PERCENT: '%', ...(index >= 0 && { CLASSPATH: words[index + 1]! }) }
  const rest = index < 0 ? words : words.toSpliced(index, 2)
  return { command: ['/d', '/s', '/c', `"${rest.map(quote).join(' ')}"`], variables }
}

/** The interpreter reads a word twice: here, and where the file hands it on. */
function quote(word: string): string {
  if (/^[\w@+:.\\/-]+$/.test(word)) return word
  // To the program at the end, a backslash means something only before a quote.
  const quoted = `"${word.replace(/(\\*)("|$)/g, (_, slashes, end) => slashes + slashes + (end && '\\"'))}"`
  // Behind a quote in the word, "&" would begin another command.
  const safe = word.includes('"') ? quoted.replace(/[()!^"<>&| ]/g, '^^^$&') : quoted
  // This has a meaning between quotes, too, but not where it comes out of a variable.
  return safe.replaceAll('%', '%PERCENT%')
}
