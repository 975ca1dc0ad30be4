/** Who has it plays as the player for a day. Games up to 1.12 write it down at their start, and players pass their logs on. */
const TOKEN = /(\btoken:|\baccessToken["\s,:=]+)[\w.~+/=-]+/gi

/**
 * The text of a log without the token that its game was started with.
 * @param keepLength whether all else must stay at its place
 */
export const maskTokens = (log: string, keepLength = false) =>
  log.replace(TOKEN, (found: string, name: string) => name + (keepLength ? '*'.repeat(found.length - name.length) : '***'))
