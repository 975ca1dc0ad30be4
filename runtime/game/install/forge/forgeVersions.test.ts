/*
 * Pins down how version names of Forge and NeoForge are translated between the forms used by the
 * Maven repository, by installed profiles and by the launcher. The tables cover the versions where
 * the naming changes.
 */
import { expect, test } from 'vitest'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import { getForgeArtifactVersions, getLoaderOfProfile, getNeoForgedName } from './forgeVersions.ts'

// The order within each list matters, as the most likely name comes first. Game 1.10 has three
// candidates, as the suffix may be missing, `1.10` or `1.10.0`.
test.each([
  ['1.7.10', '10.13.4.1614', ['1.7.10-10.13.4.1614-1.7.10', '1.7.10-10.13.4.1614']],
  // The Maven coordinate of an installed Forge contains its version in this form.
  ['1.7.10', '1.7.10-10.13.4.1614-1.7.10', ['1.7.10-10.13.4.1614-1.7.10', '1.7.10-10.13.4.1614']],
  ['1.10', '12.18.0.2000', ['1.10-12.18.0.2000', '1.10-12.18.0.2000-1.10', '1.10-12.18.0.2000-1.10.0']],
  ['1.12.2', '14.23.5.2860', ['1.12.2-14.23.5.2860']],
  ['1.20.1', '1.20.1-47.2.0', ['1.20.1-47.2.0']],
  ['26.7', '70.0.1', ['26.7-70.0.1']],
])('Forge for %s in the version %s is published as %j', (mcversion, version, expected) => {
  expect(getForgeArtifactVersions({ mcversion, version })).toEqual(expected)
})

test.each([
  ['1.20.1', '47.1.79', 'net.neoforged:forge:1.20.1-47.1.79'],
  ['1.20.1', '1.20.1-47.1.79', 'net.neoforged:forge:1.20.1-47.1.79'],
  ['1.20.4', '20.4.80', 'net.neoforged:neoforge:20.4.80'],
  ['26.1', '26.1.0.3', 'net.neoforged:neoforge:26.1.0.3'],
])('NeoForge for %s in the version %s is %s', (minecraft, version, expected) => {
  expect(getNeoForgedName(minecraft, version)).toBe(expected)
})

// From `1.20.1-forge-47.1.0`, first `1.20.1-47.1.0` remains and then `47.1.0`. The last profile
// has no name, so its installer's coordinate gives NeoForge away.
test.each([
  [{ profile: 'forge', minecraft: '1.20.1', version: '1.20.1-forge-47.1.0' }, false, '47.1.0'],
  [{ profile: 'NeoForge', minecraft: '1.21.1', version: 'neoforge-21.1.9' }, true, '21.1.9'],
  [{ profile: 'NeoForge', minecraft: '1.20.1', version: '1.20.1-forge-47.1.79' }, true, '47.1.79'],
  [{ minecraft: '1.20.1', version: '1.20.1-forge-47.1.79', data: { INSTALLER: { client: '[net.neoforged:forge:1:installer]', server: '' } } }, true, '47.1.79'],
])('the profile %j is of NeoForge: %s, in the version %s', (profile, isNeoForged, version) => {
  expect(getLoaderOfProfile(profile as InstallProfile)).toEqual({ isNeoForged, version })
})
