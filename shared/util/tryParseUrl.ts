/** Reads an absolute address, or one that is relative to `base`. Gives nothing when the text is none. */
export function tryParseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base)
  } catch {
    return undefined
  }
}
