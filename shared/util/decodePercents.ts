/** Decodes the part of an address. Not all who write addresses escape a "%": one that begins no code stays as it is. */
export function decodePercents(text: string): string {
  return text.replace(/(%[\da-f]{2})+/gi, (codes) => {
    try {
      return decodeURIComponent(codes)
    } catch {
      return codes
    }
  })
}
