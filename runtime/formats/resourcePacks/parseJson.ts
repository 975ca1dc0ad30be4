/** Reads JSON that people wrote by hand: some editors put a mark in front of the text. */
export function parseJson(text: string): any {
  return JSON.parse(text.replace(/^\ufeff/, ''))
}
