/** Replaces a secret in consecutive pieces of text, even if it is split between two of them. */
export async function* hideSecret(texts: AsyncIterable<string>, secret: string | undefined): AsyncGenerator<string> {
  if (!secret) {
    yield* texts
    return
  }
  let held = ''
  for await (const text of texts) {
    const safe = (held + text).replaceAll(secret, '***')
    held = safe.slice(safe.length - countPossibleBeginning(safe, secret))
    if (safe.length > held.length) yield safe.slice(0, safe.length - held.length)
  }
  if (held) yield held
}

/** Number of characters at the end of the text that may be the beginning of the secret. */
function countPossibleBeginning(text: string, secret: string): number {
  let count = Math.min(text.length, secret.length - 1)
  while (!text.endsWith(secret.slice(0, count))) count--
  return count
}
