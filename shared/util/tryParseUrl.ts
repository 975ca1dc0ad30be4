/** Parses an absolute URL, or one relative to `base`. Returns undefined if the text is no valid URL. */
export function tryParseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base)
  } catch {
    return undefined
  }
}
