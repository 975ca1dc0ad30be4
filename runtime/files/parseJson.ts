/** Parses JSON from users or other programs, some of which write a byte order mark before the text. */
export function parseJson(text: string): any {
  return JSON.parse(text.replace(/^\ufeff/, ''))
}
