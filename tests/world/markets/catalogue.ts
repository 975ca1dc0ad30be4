import { createHash } from 'node:crypto'
import murmurhash from 'murmurhash'
import { NEWEST } from '../minecraft.ts'
import type { World, WorldFile } from '../World.ts'

export type Relation = 'required' | 'optional' | 'incompatible' | 'embedded'
export type ProjectKind = 'mod' | 'resourcepack' | 'shader' | 'modpack' | 'world'

/** A project as tests describe it. Both markets offer it, each in the format of its API. */
export interface ShopProject {
  /** Name of the project in URLs. */
  slug: string
  title: string
  kind?: ProjectKind
  summary?: string
  /** Long description of the project, in Markdown for Modrinth and in HTML for CurseForge. */
  description?: { markdown: string; html: string }
  /** Name of the project's category on Modrinth. */
  category?: string
  clientSide?: 'required' | 'optional' | 'unsupported'
  serverSide?: 'required' | 'optional' | 'unsupported'
  /** Whether the project was withdrawn: other projects may still refer to it, but the markets no longer return it. */
  isWithheld?: boolean
  /** Versions of the project, the newest first. */
  versions: ShopVersion[]
}

export interface ShopVersion {
  number: string
  gameVersions?: string[]
  /** Mod loaders that the version supports, by their names on Modrinth, such as "fabric". */
  loaders?: string[]
  file: { name: string; content: Buffer | string }
  /** Relations to other projects, by slug. */
  dependencies?: Record<string, Relation>
  /** Versions of the dependencies, by slug, if a certain one is needed. Only Modrinth supports this. */
  namedVersions?: Record<string, string>
  changelog?: string
}

export interface StockedVersion extends Required<ShopVersion> {
  project: StockedProject
  modrinthId: string
  curseforgeId: number
  /** Date of the version's release. Newer versions have later dates. */
  date: string
  sha1: string
  sha512: string
  md5: string
  fingerprint: number
  modrinthFile: WorldFile
  curseforgeFile: WorldFile
}

export interface StockedProject extends Omit<Required<ShopProject>, 'versions'> {
  modrinthId: string
  curseforgeId: number
  downloads: number
  icon: string
  versions: StockedVersion[]
}

const digest = (algorithm: string, content: Buffer | string) => createHash(algorithm).update(content).digest('hex')

const drawIcon = (seed: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" fill="#${digest('md5', seed).slice(0, 6)}"/></svg>`

/** The test projects that the stand-ins for both markets offer. */
export class Catalogue {
  readonly projects: StockedProject[] = []

  constructor(private readonly world: World) {
    world.on('cdn.modrinth.com', ({ url: { pathname } }) =>
      pathname.endsWith('/icon.svg') ? { headers: { 'content-type': 'image/svg+xml' }, body: drawIcon(pathname) } : undefined,
    )
  }

  get versions(): StockedVersion[] {
    return this.projects.flatMap(({ versions }) => versions)
  }

  find(slug: string): StockedProject {
    const project = this.projects.find((each) => each.slug === slug)
    if (!project) throw new Error(`The shop has no ${slug}`)
    return project
  }

  add(...projects: ShopProject[]): this {
    for (const { versions, ...project } of projects) {
      const number = this.projects.length + 1
      const stocked: StockedProject = {
        kind: 'mod',
        summary: `What ${project.title} does.`,
        description: { markdown: `# ${project.title}`, html: `<h1>${project.title}</h1>` },
        category: 'utility',
        clientSide: 'required',
        serverSide: 'optional',
        isWithheld: false,
        ...project,
        modrinthId: digest('sha1', project.slug).slice(0, 8),
        curseforgeId: 230000 + number,
        downloads: 1_000_000 / number,
        icon: `https://cdn.modrinth.com/data/${project.slug}/icon.svg`,
        versions: [],
      }
      this.projects.push(stocked)
      stocked.versions = versions.map((version, index) => this.stock(stocked, version, index))
    }
    return this
  }

  private stock(project: StockedProject, version: ShopVersion, index: number): StockedVersion {
    const { name, content } = version.file
    const bytes = Buffer.from(content)
    const modrinthId = digest('sha1', `${project.slug} ${version.number}`).slice(0, 8)
    const curseforgeId = 4_000_000 + (project.curseforgeId - 230_000) * 100 - index
    const folder = `${Math.floor(curseforgeId / 1000)}/${curseforgeId % 1000}`
    return {
      gameVersions: ['1.20.1', NEWEST],
      loaders: project.kind === 'mod' ? ['fabric'] : [],
      dependencies: {},
      namedVersions: {},
      changelog: `News of ${version.number}`,
      ...version,
      project,
      modrinthId,
      curseforgeId,
      date: new Date(Date.UTC(2024, 0, 28 - index)).toISOString(),
      sha1: digest('sha1', bytes),
      sha512: digest('sha512', bytes),
      md5: digest('md5', bytes),
      fingerprint: murmurhash.v2(
        bytes.filter((byte) => ![9, 10, 13, 32].includes(byte)),
        1,
      ),
      modrinthFile: this.world.offer(`https://cdn.modrinth.com/data/${project.modrinthId}/versions/${modrinthId}/${encodeURIComponent(name)}`, bytes),
      curseforgeFile: this.world.offer(`https://edge.forgecdn.net/files/${folder}/${encodeURIComponent(name)}`, bytes),
    }
  }
}
