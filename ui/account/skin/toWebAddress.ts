import { tryParseUrl } from '#shared/util/tryParseUrl'

/** The URL that a user has typed, possibly without "https://"; undefined when it is none. */
export function toWebAddress(text: string): string | undefined {
  const url = tryParseUrl(/^https?:\/\//i.test(text) ? text : `https://${text}`)
  return url && /^[^.\s]+(\.[^.\s]+)+$/.test(url.hostname) ? url.href : undefined
}
