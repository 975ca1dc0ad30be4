/** In quotes, as guides write it, an argument can have blanks. Elsewhere, as in JSON, quotes are a part of it. */
const QUOTED = /(?<![^\s=:;/\\])"([^"]*)"(?![^\s=:;/\\])/g

const WORDS = new RegExp(`(?:${QUOTED.source}|\\S)+`, 'g')
const LINES = new RegExp(`(?:${QUOTED.source}|[^\\n])+`, 'g')

const unquote = (word: string) => word.replace(QUOTED, '$1')

/** The arguments in a text that the player has typed. */
export const splitArguments = (text: string): string[] => (text.match(WORDS) ?? []).map(unquote)

/** Arguments as the player would type them. */
export const joinArguments = (words: readonly string[]): string =>
  words.map((word) => (/\s/.test(word) ? word.replace(/^([^\s=]*=)?([^]*)$/, '$1"$2"') : word)).join(' ')

/** Older launchers and many modpacks have split at every blank, and kept the quotes. */
export function mendArguments(words: readonly string[]): string[] {
  if (!words.some((word) => word.includes('"'))) return [...words]
  return (words.join('\n').match(LINES) ?? []).map((word) => unquote(word).replaceAll('\n', ' '))
}
