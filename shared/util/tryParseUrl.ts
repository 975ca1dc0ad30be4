/** Reads an absolute address, or gives nothing when the text is none. */
export function tryParseUrl(text: string): URL | undefined {
  try {
    return new URL(text)
  } catch {
    return undefined
  }
}
