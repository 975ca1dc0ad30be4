import { expect, test } from 'vitest'
import { isInstallOf } from './isInstallOf.ts'
import type { InstanceResolvedVersion } from './useInstanceVersion.ts'

const installed = { id: '1.20.1', javaVersion: { component: 'java-runtime-gamma', majorVersion: 17 } } as InstanceResolvedVersion

test.each<[string, InstanceResolvedVersion | undefined, number, boolean]>([
  ['its own', installed, 17, true],
  ['that of another game', installed, 8, false],
  ['any, while its version is not installed', {} as InstanceResolvedVersion, 8, true],
  ['none, while nobody knows its version', undefined, 17, false],
])('which Java a game waits for: %s', (_, version, major, expected) => {
  const needs = { path: '/one', runtime: { minecraft: '1.20.1' }, version }
  expect(isInstallOf({ path: 'installJre', param: { version: major } }, needs)).toBe(expected)
})
