/*
 * Checks the order of the parts in a composed id, and that an empty loader version adds nothing.
 */
import { expect, test } from 'vitest'
import { composeVersionId } from './composeVersionId.ts'

test('a version is named after its game and loaders', () => {
  const runtime = { minecraft: '1.12.2', optifine: 'HD_U_F5', forge: '14.23.5.2860', fabricLoader: '' }
  expect(composeVersionId(runtime)).toBe('1.12.2-forge14.23.5.2860-optifine_HD_U_F5')
})
