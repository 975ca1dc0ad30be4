/*
 * Checks that upstreams count as the same origin when just their version differs, and as different
 * ones when the project or the market differs.
 */
import { expect, test } from 'vitest'
import { isUpstreamIsSameOrigin, type InstanceUpstream } from './InstanceUpstream.ts'

test('another version of a project is of the same origin, another project is not', () => {
  const modrinth: InstanceUpstream = { type: 'modrinth-modpack', projectId: 'a', versionId: '1' }
  const curseforge: InstanceUpstream = { type: 'curseforge-modpack', modId: 1, fileId: 1 }
  // The copy takes over `type` too when `b` has one, so the last case compares two markets.
  const isSame = (a: InstanceUpstream, b: object) => isUpstreamIsSameOrigin(a, { ...a, ...b } as InstanceUpstream)
  expect([isSame(modrinth, { versionId: '2' }), isSame(curseforge, { fileId: 2 })]).toEqual([true, true])
  expect([isSame(modrinth, { projectId: 'b' }), isSame(curseforge, { modId: 2 }), isSame(modrinth, curseforge)]).toEqual([false, false, false])
})
