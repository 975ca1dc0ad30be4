/** A quoted part of an argument, which may contain spaces. Quotes in the middle of a word, as in JSON, belong to the argument. */
const QUOTED = /(?<![^\s=:;/\\])"([^"]*)"(?![^\s=:;/\\])/g

const WORDS = new RegExp(`(?:${QUOTED.source}|\\S)+`, 'g')
const LINES = new RegExp(`(?:${QUOTED.source}|[^\\n])+`, 'g')

const unquote = (word: string) => word.replace(QUOTED, '$1')

export const splitArguments = (text: string): string[] => (text.match(WORDS) ?? []).map(unquote)

/** Joins arguments into a text as the user would type it. */
export const joinArguments = (words: readonly string[]): string =>
  words.map((word) => (/\s/.test(word) ? word.replace(/^([^\s=]*=)?([^]*)$/, '$1"$2"') : word)).join(' ')

/** Repairs arguments that older launchers and many modpacks split at every space, even within quotes. */
export function repairArguments(words: readonly string[]): string[] {
  if (!words.some((word) => word.includes('"'))) return [...words]
  return (words.join('\n').match(LINES) ?? []).map((word) => unquote(word).replaceAll('\n', ' '))
}
