/*
 * Checks that the lists of versions by protocol number name no version twice, and that five sample
 * versions are found under their expected numbers.
 */
import { expect, test } from 'vitest'
import { protocolToMinecraft } from './protocolVersions.ts'

test('every version speaks one protocol', () => {
  const versions = Object.values(protocolToMinecraft).flatMap((ids) => ids!)
  expect(new Set(versions).size).toBe(versions.length)
  const protocolOf = (version: string) => Object.keys(protocolToMinecraft).find((key) => protocolToMinecraft[Number(key)]!.includes(version))
  expect(['1.20.4', '1.16.4', '1.14.4', '1.4.2', '1.14 Pre-Release 4'].map(protocolOf)).toEqual(['765', '754', '498', '47', '475'])
})
