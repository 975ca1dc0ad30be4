/*
 * Decides when an `installJre` task counts as one that the selected instance waits for. Once the
 * version has an `id`, the major Java version decides; until then, `isInstalling` does.
 */
import { expect, test } from 'vitest'
import { isInstallOf } from './isInstallOf.ts'
import type { InstanceResolvedVersion } from './useInstanceVersion.ts'

const installed = { id: '1.20.1', javaVersion: { component: 'java-runtime-gamma', majorVersion: 17 } } as InstanceResolvedVersion
/**
 * Without an `id`, the version counts as not installed. The missing `javaVersion` is then not
 * read, so this object causes no error.
 */
const missing = {} as InstanceResolvedVersion

test.each<[string, InstanceResolvedVersion | undefined, isInstalling: boolean, major: number, boolean]>([
  ['its own', installed, false, 17, true],
  ['not that of another game', installed, true, 8, false],
  ['any, while its version is being installed', missing, true, 8, true],
  ['none, while only another game is being installed', missing, false, 8, false],
  ['none, while its version is unknown', undefined, false, 17, false],
])('which Java a game waits for: %s', (_, version, isInstalling, major, expected) => {
  const needs = { path: '/one', runtime: { minecraft: '1.20.1' }, version, isInstalling }
  expect(isInstallOf({ path: 'installJre', param: { version: major } }, needs)).toBe(expected)
})
