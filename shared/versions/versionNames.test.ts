import { expect, test } from 'vitest'
import { compareDottedVersion } from './compareDottedVersion.ts'
import { composeVersionId } from './composeVersionId.ts'

test.each([
  ['1.20', '1.20.1', 0],
  ['1.9', '1.10', -1],
  ['1.x', '1.2', -1],
  ['1.x.3', '1.y.2', 1],
])('%s against %s', (a, b, order) => {
  expect([compareDottedVersion(a, b), compareDottedVersion(b, a) + 0]).toEqual([order, 0 - order])
})

test('a version is named after its game and loaders', () => {
  const runtime = { minecraft: '1.12.2', optifine: 'HD_U_F5', forge: '14.23.5.2860', fabricLoader: '' }
  expect(composeVersionId(runtime)).toBe('1.12.2-forge14.23.5.2860-optifine_HD_U_F5')
})
