/** Whether a program is a batch file, which Windows can only start with its command interpreter. */
export const isBatchFile = (program: string) => process.platform === 'win32' && /\.(bat|cmd)$/i.test(program)

/** Returns the arguments and variables with which the command interpreter runs a batch file. */
export function toShellCommand(words: string[]) {
  // A command can have at most 8191 characters, and the class path alone may be longer. Java also reads it from CLASSPATH.
  const index = words.findIndex((word) => word === '-cp' || word === '-classpath')
  const variables = { PERCENT: '%', ...(index >= 0 && { CLASSPATH: words[index + 1]! }) }
  const rest = index < 0 ? words : words.toSpliced(index, 2)
  return { command: ['/d', '/s', '/c', `"${rest.map(quote).join(' ')}"`], variables }
}

/** Quotes a word for the command interpreter, which parses it twice: here, and when the batch file passes it on. */
function quote(word: string): string {
  if (/^[\w@+:.\\/-]+$/.test(word)) return word
  // Programs treat a backslash as an escape character only before a quote.
  const quoted = `"${word.replace(/(\\*)("|$)/g, (_, slashes, end) => slashes + slashes + (end && '\\"'))}"`
  // A quote within the word ends the quoting. After it, "&" would start another command.
  const safe = word.includes('"') ? quoted.replace(/[()!^"<>&| ]/g, '^^^$&') : quoted
  // "%" is expanded even between quotes, but not if it comes from a variable.
  return safe.replaceAll('%', '%PERCENT%')
}
