import { tryParseUrl } from '../util/tryParseUrl.ts'

/**
 * Makes an account's id unique among all authorities: "abc" of "x://microsoft" becomes "x://abc@microsoft". Whatever an
 * authority calls its account, the id is one of its own.
 */
export function createUserId(accountId: string, authority: string): string {
  const url = new URL(authority)
  url.username = accountId
  return url.toString()
}

/** The same for an id out of a file of the launcher, where all but the oldest have this form already. */
export function normalizeUserId(userId: string, authority: string): string {
  return tryParseUrl(userId) ? userId : createUserId(userId, authority)
}
