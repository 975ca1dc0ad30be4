/** Reads JSON that people or other programs wrote: some put a mark in front of the text. */
export function parseJson(text: string): any {
  return JSON.parse(text.replace(/^\ufeff/, ''))
}
