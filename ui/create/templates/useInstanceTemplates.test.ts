/*
 * Feeds modpack files and peers to `getTemplates` and checks which become templates and how each
 * loads its files. Services are replaced by `serveToPage`, while translation and face cropping are
 * mocked, the latter because it needs an image and a canvas.
 */
import { gzipSync } from 'node:zlib'
import { ref } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Resource } from '#shared/resources/Resource'
import type { PeerConnection } from '#shared/state/PeerState'
import { serveToPage } from '#tests/support/serveToPage'

vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))
vi.mock('./cropFace.ts', () => ({ cropFace: async () => 'face' }))

const dependencies = { minecraft: '1.20.1', 'fabric-loader': '0.15.11' }
const manifest = { name: 'Sky', versionId: '1', dependencies }
/**
 * Leaves out `fileName`, which is read only for a modpack whose config has no name.
 */
const toFile = (path: string, metadata: object) => ({ path, hash: 'sha1', icons: ['icon'], metadata }) as Resource

test('modpack files and games of friends are templates, and a damaged manifest costs no other', async () => {
  const openModpack = vi.fn(() => ({ ready: true, files: [{ path: 'a', hashes: {} }] }))
  const files = [{ path: 'b', hashes: {} }]
  // Only peer "x" has a manifest, so the template of "gone" exists but cannot load its files.
  serveToPage({ ModpackService: { openModpack }, PeerServiceKey: { getSharedManifest: (id: string) => id === 'x' && gzipSync(JSON.stringify({ files })) } })
  const { useInstanceTemplates } = await import('./useInstanceTemplates.ts')
  const { getTemplates } = useInstanceTemplates(ref([]))
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const packs = [
    toFile('/both.zip', { 'modrinth-modpack': manifest, 'curseforge-modpack': {}, modrinth: { projectId: 'p', versionId: 'v' } }),
    toFile('/damaged.zip', { 'mmc-modpack': { json: {}, cfg: {} } }),
    toFile('/other.zip', {}),
  ]
  const sharing = { runtime: { minecraft: '1.21' } }
  const peers = [
    { id: 'x', userInfo: { name: 'Alex', avatar: 'skin' }, sharing },
    { id: 'y', userInfo: { name: 'Sam' } },
    { id: 'gone', userInfo: { name: 'Kim' }, sharing },
  ]
  // Six inputs give three templates: the damaged pack, the file without a manifest and peer "y",
  // who shares nothing, are dropped.
  const [pack, game, gone, ...others] = getTemplates(packs, peers as PeerConnection[], [])
  expect([others, warn.mock.calls.length]).toEqual([[], 1])
  expect(pack).toMatchObject({
    name: 'Sky-1',
    instance: { icon: 'icon', runtime: { fabricLoader: '0.15.11' }, upstream: { type: 'modrinth-modpack', projectId: 'p', sha1: 'sha1' } },
  })
  // The failed attempt must not be cached. Of the three loads, the first fails and the next two
  // share one promise, which makes two calls of `openModpack`.
  openModpack.mockRejectedValueOnce(new Error('The disk is away'))
  await expect(pack!.loadFiles()).rejects.toThrow('The disk is away')
  expect(await Promise.all([pack!.loadFiles(), pack!.loadFiles()])).toHaveLength(2)
  expect(openModpack).toHaveBeenCalledTimes(2)
  await Promise.resolve()
  // The shared instance has no name, so "Instance" takes its place before the friend's name.
  expect(game).toMatchObject({ name: 'Instance@Alex', instance: { icon: 'face', runtime: { minecraft: '1.21' } } })
  expect(await game!.loadFiles()).toEqual(files)
  await expect(gone!.loadFiles()).rejects.toMatchObject({ key: 'multiplayer.sharingEnded' })
})
