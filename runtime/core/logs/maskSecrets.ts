const MASK = '***'

const headerNames = ['proxy-authorization', 'authorization', 'set-cookie', 'cookie', 'x-api-key']
const memberNames = ['access_?token', 'refresh_?token', 'id_?token', 'password']

const quote = '\\\\*["\'`]'
const separator = `(?:${quote})?\\s*[:=,]\\s*`
// Pages and servers influence what is logged. To rule out catastrophic backtracking, a text must match in one way only.
const quotedValue = `(${quote})(?:(?!\\3)(?:\\\\+[^\\\\\\n]|[^\\\\\\n]))*\\3`
const list = '\\[[^\\]]*\\]?'
const bareValue = '[^\\s"\'`&,;\\]}][^\\r\\n"\'`&,\\]}]*'

/** Finds secrets by their names in printed objects, flat lists of names and values, JSON, forms and headers. */
const namedSecret = new RegExp(`\\b(${[...headerNames, ...memberNames].join('|')})(${separator})(?:${quotedValue}|${list}|${bareValue})`, 'gi')
const optionValue = /(--\w*token\s+)\S+/gi
const bearerToken = /\bBearer\s+[\w.~+/=-]+/gi
const userInfo = /(?<=\w:\/\/)[^\s"'`/?#@]+(?=@)/g
// Matches only at the start of a word, so that long words are read once. "icon@2x.png" and "lib@1.2.jar" are files.
const mailAddress = /(?<![\p{L}\p{N}._%+-])[\p{L}\p{N}._%+-]+(?:@|%40)(?!\d+(?:x\.|\.\d))(?:[\p{L}\p{N}-]+\.)+\p{L}{2,}/gu
const playerId = /(?<=\/profile\/)[\da-f-]{32,36}/gi
const query = /(\w:\/\/(?:(?!\w:\/\/)[^\s"'`<>?#])+\?)([^\s"'`<>#]+)/g

/**
 * Masks everything in a text with which its reader could act for the user (tokens, cookies, passwords, values in URLs), or find
 * out who the user is: e-mail addresses, which are also the ids of accounts, and the ids of players.
 */
export function maskSecrets(text: string): string {
  return text
    .replace(namedSecret, (_match, name: string, between: string, mark = '') => name + between + mark + MASK + mark)
    .replace(optionValue, `$1${MASK}`)
    .replace(bearerToken, `Bearer ${MASK}`)
    .replace(userInfo, MASK)
    .replace(mailAddress, MASK)
    .replace(playerId, MASK)
    .replace(query, (_match, address: string, values: string) => address + values.replace(/=[^&]+/g, `=${MASK}`))
}

/** Masks the values of secret headers in a record, or in a flat list of names and values. */
export function maskHeaders<Headers extends object>(headers: Headers): Headers {
  const isSecret = (name: unknown) => headerNames.includes(String(name).toLowerCase())
  if (Array.isArray(headers)) {
    return headers.map((item, position) => (position % 2 === 1 && isSecret(headers[position - 1]) ? MASK : item)) as Headers
  }
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, isSecret(name) ? MASK : value])) as Headers
}
