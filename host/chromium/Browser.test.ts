import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { Browser } from './Browser.ts'

test('a browser that ends at once is told of', async () => {
  // This program knows none of the words that a browser gets.
  const options = { program: process.execPath, profile: createTestFolder(), windowClass: 'test', trustedOrigins: [], hosts: {} }
  await expect(Browser.start(options)).rejects.toThrow('does not start')
})
