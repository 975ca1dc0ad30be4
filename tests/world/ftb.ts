import { json } from './answer.ts'
import type { World } from './World.ts'

interface FTBPack {
  id: number
  name: string
  /** Versions of the test modpack, the oldest first. */
  versions: { id: number; name: string; minecraft: string; files: { path: string; name: string; content: string }[] }[]
}

export function serveFTB(world: World, packs: FTBPack[]) {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" fill="#c33"/></svg>'
  world.on('cdn.feed-the-beast.com', ({ url }) => (url.pathname.endsWith('.svg') ? { headers: { 'content-type': 'image/svg+xml' }, body: picture } : undefined))
  world.on('api.feed-the-beast.com', ({ url: { pathname, searchParams } }) => {
    const [area, id, version, more] = pathname.replace('/v1/modpacks/public/modpack/', '').split('/')
    const term = searchParams.get('term')?.toLowerCase() ?? ''
    if (area === 'search' || area === 'featured') {
      return json({ packs: packs.filter(({ name }) => name.toLowerCase().includes(term)).map((pack) => pack.id) })
    }
    const pack = packs.find((each) => String(each.id) === area)
    if (!pack) return { status: 404 }
    if (!id) return json(describePack(pack))
    const release = pack.versions.find((each) => String(each.id) === id)
    if (version === 'changelog') return json({ content: `# What is new in ${release!.name}` })
    return release && !more ? json(describeVersion(world, pack, release)) : { status: 404 }
  })
}

const describePack = ({ id, name, versions }: FTBPack) => ({
  id,
  name,
  synopsis: `${name} in one sentence`,
  description: `All about **${name}**`,
  art: [{ type: 'square', url: `https://cdn.feed-the-beast.com/${id}.svg` }],
  authors: [{ id: 1, name: 'FTB Team' }],
  installs: 123_456,
  plays: 7890,
  released: 1_600_000_000,
  refreshed: 1_700_000_000,
  tags: [{ id: 1, name: 'Quests' }],
  versions: versions.map((version) => ({ id: version.id, name: version.name, type: 'Release' })),
})

const describeVersion = (world: World, { id: parent }: FTBPack, { id, name, minecraft, files }: FTBPack['versions'][number]) => ({
  id,
  parent,
  name,
  type: 'Release',
  targets: [{ name: 'minecraft', type: 'game', version: minecraft }],
  files: files.map(({ path, name, content }) => {
    const { url, sha1, size } = world.offer((sha1) => `https://cdn.feed-the-beast.com/files/${sha1}/${encodeURIComponent(name)}`, content)
    return { path, name, url, sha1, size }
  }),
})
