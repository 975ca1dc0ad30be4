/*
 * Checks that `hideSecret` gives the same result for pieces of any tested size.
 */
import { expect, test } from 'vitest'
import { hideSecret } from './hideSecret.ts'

test('a secret is left out wherever the text is cut, and nothing else is', async () => {
  // The final "ab" could begin the secret, so it is held back until the stream ends.
  const text = 'ab token abcabd, abc abcabd. ab'
  for (const size of [1, 2, 5, 100]) {
    async function* cut() {
      for (let i = 0; i < text.length; i += size) yield text.slice(i, i + size)
    }
    let shown = ''
    for await (const part of hideSecret(cut(), 'abcabd')) shown += part
    expect(shown, `in pieces of ${size}`).toBe('ab token ***, abc ***. ab')
  }
})
