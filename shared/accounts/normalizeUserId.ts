import { tryParseUrl } from '../util/tryParseUrl.ts'

/**
 * Makes an account's id unique among all authorities: "abc" of "x://microsoft" becomes "x://abc@microsoft".
 * An id that already has this form stays as it is.
 */
export function normalizeUserId(userId: string, authority: string): string {
  if (tryParseUrl(userId)) return userId
  const url = new URL(authority)
  url.username = userId
  return url.toString()
}
