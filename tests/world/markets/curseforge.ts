/*
 * Answers requests to CurseForge's API in tests from the projects of a shared Catalogue. A request
 * first has to carry the right key; the router then picks an operation, which looks up projects or
 * versions and turns them into the JSON built by describeMod() and describeFile(). Nothing is
 * stored here between requests. The tables at the top translate kinds, loaders and relations into
 * numbers, and answers and filters read the same tables, so that the number of a class or loader
 * found in an answer also works in a query.
 */
import { json } from '../answer.ts'
import type { World } from '../World.ts'
import type { Catalogue, ProjectKind, Relation, StockedProject, StockedVersion } from './catalogue.ts'
import { createRouter, found, need, Refusal } from './Router.ts'

/** Key for the stand-in of CurseForge's API. Like real keys, it contains "$", and is damaged if a script expands variables in it. */
export const CURSEFORGE_KEY = '$2a$10$shop/key'

const GAME_ID = 432
const CLASSES: Record<ProjectKind, number> = { mod: 6, resourcepack: 12, world: 17, modpack: 4471, shader: 6552 }
/** Names of CurseForge's project classes in URLs. */
const SLUGS: Record<ProjectKind, string> = { mod: 'mc-mods', resourcepack: 'texture-packs', world: 'worlds', modpack: 'modpacks', shader: 'shaders' }
/**
 * Keys are the lower-case names that versions list. The number is compared with modLoaderType in
 * queries, and the name is shown among a file's game versions.
 */
const LOADERS: Record<string, [type: number, name: string]> = { forge: [1, 'Forge'], fabric: [4, 'Fabric'], quilt: [5, 'Quilt'], neoforge: [6, 'NeoForge'] }
const RELATIONS: Record<Relation, number> = { embedded: 1, optional: 2, required: 3, incompatible: 5 }

export function serveCurseforge(world: World, catalogue: Catalogue) {
  // Filters again on each call, so that a project whose isWithheld changes during a test appears
  // or vanishes at the next request.
  const projects = () => catalogue.projects.filter(({ isWithheld }) => !isWithheld)
  const findProject = (id: string) => found(projects().find(({ curseforgeId }) => `${curseforgeId}` === id))
  // Looks only in the versions of the given project, so a file's id together with another
  // project's id is not found.
  const findFile = (project: string, id: string) => found(findProject(project).versions.find(({ curseforgeId }) => `${curseforgeId}` === id))
  const data = (value: unknown) => ({ data: value })
  const checkGame = (id: string | null | undefined) => {
    // Ids from queries and paths are text, so the number is turned into text for the comparison.
    if (need(id, 'gameId') !== `${GAME_ID}`) throw new Refusal(400, `No game ${id}`)
  }

  const describeFile = (version: StockedVersion) => ({
    id: version.curseforgeId,
    modId: version.project.curseforgeId,
    displayName: `${version.project.title} ${version.number}`,
    fileName: version.file.name,
    releaseType: 1,
    fileDate: version.date,
    fileLength: version.curseforgeFile.size,
    downloadCount: 1000,
    downloadUrl: version.curseforgeFile.url,
    hashes: [
      { algo: 1, value: version.sha1 },
      { algo: 2, value: version.md5 },
    ],
    gameVersions: namesOf(version),
    sortableGameVersions: namesOf(version).map((gameVersionName) => ({ gameVersionName, gameVersion: '' })),
    dependencies: Object.entries(version.dependencies).map(([slug, relation]) => ({
      modId: catalogue.find(slug).curseforgeId,
      relationType: RELATIONS[relation],
    })),
    fileFingerprint: version.fingerprint,
  })

  // slice() also makes a copy, without which reverse() would turn round the project's own list,
  // whose first entry counts as the newest. Versions [3, 2, 1] give the files [2, 3].
  const describeWhole = (project: StockedProject) => ({ ...describeMod(project), latestFiles: project.versions.slice(0, 2).reverse().map(describeFile) })

  const operations = createRouter({
    'GET /v1/categories': ({ query }) => {
      checkGame(query.get('gameId'))
      return data(CATEGORIES)
    },
    'GET /v1/mods/search': ({ query }) => {
      checkGame(query.get('gameId'))
      return search(projects(), query)
    },
    'GET /v1/mods/*': ({ ids: [id] }) => data(describeWhole(findProject(id!))),
    'POST /v1/mods': ({ body }) => {
      const ids = need<number[]>(body?.modIds, 'modIds')
      // The order is that of the catalogue, not of the ids. Unknown ids are left out, and repeated
      // ones give a single entry.
      return data(
        projects()
          .filter(({ curseforgeId }) => ids.includes(curseforgeId))
          .map(describeWhole),
      )
    },
    'GET /v1/mods/*/description': ({ ids: [id] }) => data(findProject(id!).description.html),
    'GET /v1/mods/*/files': ({ ids: [id], query }) => {
      // Filters before paginate(), so that totalCount counts only the files that fit.
      const fitting = findProject(id!).versions.filter((version) => fits(version, query.get('gameVersion'), query.get('modLoaderType')))
      return paginate(fitting.map(describeFile), query)
    },
    'POST /v1/mods/files': ({ body }) => {
      const ids = need<number[]>(body?.fileIds, 'fileIds')
      return data(catalogue.versions.filter(({ curseforgeId }) => ids.includes(curseforgeId)).map(describeFile))
    },
    'GET /v1/mods/*/files/*': ({ ids: [id, file] }) => data(describeFile(findFile(id!, file!))),
    'GET /v1/mods/*/files/*/changelog': ({ ids: [id, file] }) => data(`<p>${findFile(id!, file!).changelog}</p>`),
    'POST /v1/fingerprints/*': ({ ids: [game], body }) => {
      checkGame(game)
      const wanted = need<number[]>(body?.fingerprints, 'fingerprints')
      // Fingerprints without a match cause no error; they are just absent from exactMatches.
      const matches = catalogue.versions.filter(({ fingerprint }) => wanted.includes(fingerprint))
      return data({ exactMatches: matches.map((version) => ({ id: version.project.curseforgeId, file: describeFile(version) })) })
    },
  })

  // Checks the key before the router runs, so a wrong key gives 403 whatever the path is.
  world.on('api.curseforge.com', (request) => (request.headers['x-api-key'] === CURSEFORGE_KEY ? operations(request) : json({ error: 'Forbidden' }, 403)))
}

/**
 * Loaders that are not in LOADERS add nothing, as flatMap() drops the empty array. For 1.20.1 and
 * fabric the result is ['1.20.1', 'Fabric'].
 */
const namesOf = ({ gameVersions, loaders }: StockedVersion) => [...gameVersions, ...loaders.flatMap((name) => LOADERS[name]?.[1] ?? [])]

/**
 * A filter that is null or empty lets every version through. For the loader, '0' and text that is
 * not a number do so too, since Number() turns them into 0 and NaN, whereas '4' asks for a version
 * with fabric.
 */
const fits = (version: StockedVersion, gameVersion: string | null, loaderType: string | null) =>
  (!gameVersion || version.gameVersions.includes(gameVersion)) &&
  (!Number(loaderType) || version.loaders.some((name) => `${LOADERS[name]?.[0]}` === loaderType))

/**
 * Builds the fields that search results and whole projects share; describeWhole() adds
 * latestFiles. The first version serves as the newest. A project without versions gets a fixed
 * date and no mainFileId.
 */
function describeMod(project: StockedProject) {
  const picture = { id: 1, title: 'A picture', description: '', url: project.icon, thumbnailUrl: project.icon }
  return {
    id: project.curseforgeId,
    gameId: GAME_ID,
    classId: CLASSES[project.kind],
    slug: project.slug,
    name: project.title,
    summary: project.summary,
    status: 4,
    logo: picture,
    screenshots: [picture],
    authors: [{ id: 1, name: 'alex', url: 'https://www.curseforge.com/members/alex' }],
    categories: CATEGORIES.filter(({ classId }) => classId === CLASSES[project.kind]).slice(0, 1),
    links: { websiteUrl: `https://www.curseforge.com/minecraft/${project.slug}`, wikiUrl: '', issuesUrl: null, sourceUrl: null },
    downloadCount: project.downloads,
    thumbsUpCount: 0,
    mainFileId: project.versions[0]?.curseforgeId,
    latestFilesIndexes: project.versions.flatMap((version) =>
      version.gameVersions.map((gameVersion) => ({
        gameVersion,
        fileId: version.curseforgeId,
        filename: version.file.name,
        releaseType: 1,
        modLoader: LOADERS[version.loaders[0] ?? '']?.[0] ?? null,
      })),
    ),
    dateCreated: '2024-01-01T00:00:00Z',
    dateModified: project.versions[0]?.date ?? '2024-01-01T00:00:00Z',
    dateReleased: project.versions[0]?.date ?? '2024-01-01T00:00:00Z',
  }
}

function search(projects: StockedProject[], query: URLSearchParams) {
  // A missing or empty parameter sets no condition. Others are compared as text, as the query has
  // no numbers.
  const given = (name: string, value: unknown) => !query.get(name) || query.get(name) === `${value}`
  // The list comes in brackets: '[Forge,Fabric]' becomes ['1', '4'], the form that fits() expects.
  // Without the parameter this stays undefined, and modLoaderType is used below instead.
  const loaders = query
    .get('modLoaderTypes')
    ?.slice(1, -1)
    .split(',')
    .map((name) => `${LOADERS[name.toLowerCase()]?.[0]}`)
  const words = (query.get('searchFilter') ?? '').toLowerCase()
  // A single version has to fit both the game version and a loader; two versions that fit one each
  // are not enough. A project without versions is therefore never found, even if the query has no
  // filters.
  const matches = projects.filter(
    (project) =>
      given('classId', CLASSES[project.kind]) &&
      given('slug', project.slug) &&
      given('categoryId', CATEGORIES.find(({ classId }) => classId === CLASSES[project.kind])?.id) &&
      project.title.toLowerCase().includes(words) &&
      (loaders ?? [query.get('modLoaderType')]).some((loader) => project.versions.some((version) => fits(version, query.get('gameVersion'), loader))),
  )
  return paginate(matches.map(describeMod), query)
}

function paginate(items: unknown[], query: URLSearchParams) {
  const [index, pageSize] = [Number(query.get('index') ?? 0), Number(query.get('pageSize') ?? 50)]
  // Written as negations so that NaN, from text that is not a number, is refused too. An index of
  // 9950 with 50 items just fits, but 9951 does not.
  if (!(pageSize > 0 && pageSize <= 50) || !(index >= 0 && index + pageSize <= 10_000)) throw new Refusal(400, 'The page is out of bounds')
  const page = items.slice(index, index + pageSize)
  return { data: page, pagination: { index, pageSize, resultCount: page.length, totalCount: items.length } }
}

/**
 * Each kind gives two entries, the class itself and one category in it. Only the second has a
 * classId, by which describeMod() and search() find the category: for mod, class 6 leads to
 * category 406.
 */
const CATEGORIES = Object.entries(CLASSES).flatMap(([kind, classId]) => [
  { id: classId, gameId: GAME_ID, slug: SLUGS[kind as ProjectKind], name: kind, iconUrl: '', isClass: true },
  {
    id: 400 + classId,
    gameId: GAME_ID,
    slug: `${kind}-misc`,
    name: 'Miscellaneous',
    iconUrl: 'https://cdn.modrinth.com/data/miscellaneous/icon.svg',
    classId,
    parentCategoryId: classId,
  },
])
