/** Access token, with which anyone can play as the player for a day. Games up to 1.12 log it, and players share their logs. */
const TOKEN = /(\btoken:|\baccessToken["\s,:=]+)[\w.~+/=-]+/gi

/**
 * Masks access tokens in the text of a log.
 * @param keepLength whether all other characters must keep their positions
 */
export const maskTokens = (log: string, keepLength = false) =>
  log.replace(TOKEN, (found: string, name: string) => name + (keepLength ? '*'.repeat(found.length - name.length) : '***'))
