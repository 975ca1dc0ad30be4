import { tryParseUrl } from '../util/tryParseUrl.ts'

/** Makes an account's id unique among all authorities: "abc" of "x://microsoft" becomes "x://abc@microsoft". */
export function createUserId(accountId: string, authority: string): string {
  const url = new URL(authority)
  url.username = accountId
  return url.toString()
}

/** Adds the authority to an account's id from one of the launcher's files, if it is missing. Only the oldest files have such ids. */
export function normalizeUserId(userId: string, authority: string): string {
  return tryParseUrl(userId) ? userId : createUserId(userId, authority)
}
