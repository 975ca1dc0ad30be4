/** Decodes part of a URL. A "%" that starts no valid code stays as it is, as some programs do not escape it. */
export function decodePercents(text: string): string {
  return text.replace(/(%[\da-f]{2})+/gi, (codes) => {
    try {
      return decodeURIComponent(codes)
    } catch {
      return codes
    }
  })
}
