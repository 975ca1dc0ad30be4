/*
 * Answers requests to Modrinth's API, and to its page for granting access, in tests. Each API
 * request first passes the counter of the rate limit and then the router, whose operations read
 * the shared catalogue or the account. A login takes two steps that share the map of codes: the
 * page creates a code, and the token operation exchanges it for an access token, which the
 * operations on the user's data demand. Tests get the live account and limit objects, so their
 * changes count from the next request.
 */
import { createHash } from 'node:crypto'
import { json, type WorldAnswer } from '../answer.ts'
import { isSnapshot, THIS_YEAR } from '../minecraft.ts'
import type { World } from '../World.ts'
import type { Catalogue, StockedProject, StockedVersion } from './catalogue.ts'
import { createRouter, found, need, Refusal } from './Router.ts'

export const MODRINTH_CLIENT = { id: 'launcher-id', secret: 'launcher-secret' }

const USER = { id: 'user0001', username: 'steve', name: null, avatar_url: null, bio: null }
const MINUTE = 60_000

/** Serves a stand-in for Modrinth's API. Tests can change the rate limit, and read the user's account. */
export function serveModrinth(world: World, catalogue: Catalogue) {
  // Tests get this very object, and can add a token to it to skip the login.
  const account = {
    /** Access tokens that the stand-in accepts. */
    tokens: new Set<string>(),
    /** Ids of the projects that the user follows. */
    follows: new Set<string>(),
    collections: [] as { id: string; user: string; name: string; description?: string; projects: string[] }[],
  }
  // Counts requests in a window of one minute. The object is changed in place and never replaced,
  // as tests hold the same one.
  const limit = { perMinute: 300, used: 0, startedAt: Date.now() }
  // Maps each code that has not been used yet to the redirect address for which it was created.
  const codes = new Map<string, string>()

  // Worlds are left out whatever isWithheld says, so operations that look up projects through this
  // function do not find them.
  const projects = () => catalogue.projects.filter(({ kind, isWithheld }) => kind !== 'world' && !isWithheld)
  const findProject = (id: string) => found(projects().find(({ modrinthId, slug }) => modrinthId === id || slug === id))
  const findByHash = (hash: string, algorithm: 'sha1' | 'sha512') => catalogue.versions.find((version) => version[algorithm] === hash)
  // The default applies to undefined only; an explicit null is refused like an unknown name.
  const readAlgorithm = (algorithm: string | null = 'sha512') => {
    if (algorithm !== 'sha1' && algorithm !== 'sha512') throw new Refusal(400, `No algorithm ${algorithm}`)
    return algorithm
  }
  // All ids come as a JSON array in one parameter, such as ids=["one","two"].
  const readIds = (query: URLSearchParams): string[] => JSON.parse(need(query.get('ids'), 'ids'))

  // Dependencies are kept by slug and looked up in the catalogue. Their version_id is null unless
  // namedVersions holds a number that one of the dependency's versions has. A version without
  // loaders is shown with 'minecraft', while fits() still sees its empty list.
  const describeVersion = (version: StockedVersion, withChangelog = true) => ({
    id: version.modrinthId,
    project_id: version.project.modrinthId,
    name: `${version.project.title} ${version.number}`,
    version_number: version.number,
    version_type: 'release',
    loaders: version.loaders.length ? version.loaders : ['minecraft'],
    game_versions: version.gameVersions,
    dependencies: Object.entries(version.dependencies).map(([slug, dependency_type]) => ({
      project_id: catalogue.find(slug).modrinthId,
      version_id: catalogue.find(slug).versions.find(({ number }) => number === version.namedVersions[slug])?.modrinthId ?? null,
      file_name: null,
      dependency_type,
    })),
    files: [
      {
        filename: version.file.name,
        url: version.modrinthFile.url,
        size: version.modrinthFile.size,
        hashes: { sha1: version.sha1, sha512: version.sha512 },
        primary: true,
      },
    ],
    changelog: withChangelog ? version.changelog : null,
    date_published: version.date,
    downloads: 1000,
    featured: false,
  })

  // An empty filter lets everything through. A version without loaders fits any loader, so a
  // request for fabric finds it too, but its game versions are still checked.
  const fits = (version: StockedVersion, loaders: string[] = [], gameVersions: string[] = []) =>
    (!loaders.length || !version.loaders.length || version.loaders.some((name) => loaders.includes(name))) &&
    (!gameVersions.length || version.gameVersions.some((name) => gameVersions.includes(name)))

  const requireUser = (headers: { authorization?: string }) => {
    // The header has to be the bare token, without a word such as Bearer before it.
    if (!account.tokens.has(headers.authorization ?? '')) throw new Refusal(401, 'Invalid authentication credentials')
  }
  const requireSelf = (headers: { authorization?: string }, id: string) => {
    requireUser(headers)
    // Compares with the user's id, so the username in the path is refused, even with a valid
    // token.
    if (id !== USER.id) throw new Refusal(401, 'Another user')
  }

  const operations = createRouter({
    'GET /v2/search': ({ query }) => search(projects(), query),
    'GET /v2/projects': ({ query }) => {
      const ids = readIds(query)
      return projects()
        .filter(({ modrinthId, slug }) => ids.includes(modrinthId) || ids.includes(slug))
        .map(describeProject)
    },
    'GET /v2/project/*': ({ ids: [id] }) => describeProject(findProject(id!)),
    'GET /v2/project/*/version': ({ ids: [id], query }) =>
      findProject(id!)
        .versions.filter((version) => fits(version, JSON.parse(query.get('loaders') ?? '[]'), JSON.parse(query.get('game_versions') ?? '[]')))
        .map((version) => describeVersion(version, query.get('include_changelog') !== 'false')),
    'GET /v2/project/*/members': ({ ids: [id] }) => findProject(id!) && [{ user: USER, role: 'Owner' }],
    'GET /v2/version/*': ({ ids: [id] }) => describeVersion(found(catalogue.versions.find(({ modrinthId }) => modrinthId === id))),
    'GET /v2/versions': ({ query }) => {
      const ids = readIds(query)
      return catalogue.versions.filter(({ modrinthId }) => ids.includes(modrinthId)).map((version) => describeVersion(version))
    },
    'POST /v2/version_files': ({ body }) =>
      Object.fromEntries(
        need<string[]>(body?.hashes, 'hashes').flatMap((hash) => {
          const version = findByHash(hash, readAlgorithm(body.algorithm))
          // The empty array makes flatMap() leave the hash out, so a caller recognises an unknown
          // file by its missing key.
          return version ? [[hash, describeVersion(version)]] : []
        }),
      ),
    'POST /v2/version_files/update': ({ body }) => {
      const [loaders, gameVersions] = [need(body?.loaders, 'loaders'), need(body?.game_versions, 'game_versions')]
      return Object.fromEntries(
        need<string[]>(body.hashes, 'hashes').flatMap((hash) => {
          // Goes from the file to its project and takes the first version that fits, as the list
          // is taken to start with the newest. This can be the very version to which the hash
          // belongs.
          const newest = findByHash(hash, readAlgorithm(body.algorithm))?.project.versions.find((version) => fits(version, loaders, gameVersions))
          return newest ? [[hash, describeVersion(newest)]] : []
        }),
      )
    },
    'GET /v2/tag/category': () => TAGS.category,
    'GET /v2/tag/game_version': () => TAGS.gameVersion,
    'GET /v2/tag/loader': () => TAGS.loader,
    'GET /v2/tag/license': () => [{ short: 'mit', name: 'MIT License' }],
    'GET /v2/user': ({ request }) => {
      requireUser(request.headers)
      return USER
    },
    'GET /v2/user/*/follows': ({ ids: [id], request }) => {
      requireSelf(request.headers, id!)
      return [...account.follows].map((project) => describeProject(findProject(project)))
    },
    'POST /v2/project/*/follow': ({ ids: [id], request }) => {
      requireUser(request.headers)
      // Stores the id even if the path has a slug, so that a project followed by both counts once,
      // and can be unfollowed by either.
      account.follows.add(findProject(id!).modrinthId)
    },
    'DELETE /v2/project/*/follow': ({ ids: [id], request }) => {
      requireUser(request.headers)
      account.follows.delete(findProject(id!).modrinthId)
    },
    'GET /v3/user/*/collections': ({ ids: [id], request }) => {
      requireSelf(request.headers, id!)
      return account.collections
    },
    'POST /v3/collection': ({ body, request }) => {
      requireUser(request.headers)
      const [name, ids] = [need<string>(body?.name, 'name'), need<string[]>(body.projects, 'projects')]
      // Ids count up from list1. They stay unique because no operation removes a collection.
      const collection = { id: `list${account.collections.length + 1}`, user: USER.id, name, description: body.description, projects: ids }
      account.collections.push(collection)
      return collection
    },
    'PATCH /v3/collection/*': ({ ids: [id], body, request }) => {
      requireUser(request.headers)
      // Replaces the whole list, so projects that are missing from new_projects leave the
      // collection.
      found(account.collections.find((collection) => collection.id === id)).projects = need(body?.new_projects, 'new_projects')
    },
    'POST /_internal/oauth/token': ({ request }) => {
      const form = new URLSearchParams(request.body.toString())
      if (request.headers.authorization !== MODRINTH_CLIENT.secret) throw new Refusal(401, 'Wrong secret')
      if (form.get('grant_type') !== 'authorization_code' || form.get('client_id') !== MODRINTH_CLIENT.id) throw new Refusal(400, 'Wrong client')
      // An unknown code gives undefined and a missing redirect_uri gives null, so the strict
      // comparison refuses a request that has neither right.
      if (codes.get(need(form.get('code'), 'code')) !== form.get('redirect_uri')) throw new Refusal(400, 'Wrong code')
      // Each code works once. A request that was refused above leaves it valid.
      codes.delete(form.get('code')!)
      // The number of tokens is part of the hash because codes can repeat: once code-1 is used,
      // the next login can get code-1 again, and an equal form would otherwise give the same
      // token.
      const access_token = `mro_${createHash('sha1').update(`${account.tokens.size} ${form}`).digest('hex')}`
      account.tokens.add(access_token)
      return { access_token, token_type: 'Bearer', expires_in: 3600 }
    },
  })

  world.on('api.modrinth.com', (request) => {
    // A new window starts with the first request that comes more than a minute after the start of
    // the last one, not at fixed times.
    if (Date.now() - limit.startedAt > MINUTE) Object.assign(limit, { used: 0, startedAt: Date.now() })
    // Refused requests count too. With a limit of 300, the 300th request is still answered, with 0
    // remaining, and the 301st gets status 429.
    limit.used++
    const remaining = Math.max(0, limit.perMinute - limit.used)
    // The time until the reset is rounded up to whole seconds: 12.5 seconds into the window, 47.5
    // are left and 48 are reported.
    const headers = {
      'x-ratelimit-limit': `${limit.perMinute}`,
      'x-ratelimit-remaining': `${remaining}`,
      'x-ratelimit-reset': `${Math.ceil((limit.startedAt + MINUTE - Date.now()) / 1000)}`,
    }
    const isRefused = limit.used > limit.perMinute
    const answer: WorldAnswer = isRefused ? json({ error: 'ratelimit_error', description: 'You are being rate-limited.' }, 429) : operations(request)
    // Refusals get the headers as well, as they tell a launcher how long the limit lasts.
    return { ...answer, headers: { ...answer.headers, ...headers } }
  })

  // The page on which the user grants access. It redirects back to the launcher at once.
  world.on('modrinth.com', ({ url: { pathname, searchParams } }) => {
    if (pathname !== '/auth/authorize') return undefined
    if (searchParams.get('client_id') !== MODRINTH_CLIENT.id || !searchParams.get('scope')) return json({ error: 'invalid_client' }, 400)
    const redirect = new URL(searchParams.get('redirect_uri')!)
    const code = `code-${codes.size + 1}`
    // Has to come before the code and state are added, as the token request is compared with the
    // address without them. URL also normalises the address, for example by adding a slash if it
    // has no path, and the token request has to send that form.
    codes.set(code, redirect.href)
    redirect.searchParams.set('code', code)
    redirect.searchParams.set('state', searchParams.get('state') ?? '')
    return { status: 302, headers: { location: redirect.href } }
  })

  return { account, limit }
}

const unique = (values: string[]) => [...new Set(values)]

/**
 * Search hits and facets are built from this too, so a field that is renamed here changes them as
 * well. Loaders and game versions are collected from all versions, without repeats. map() creates
 * a new array, so reverse() leaves the project's own list as it is.
 */
const describeProject = (project: StockedProject) => ({
  id: project.modrinthId,
  slug: project.slug,
  project_type: project.kind,
  title: project.title,
  description: project.summary,
  body: project.description.markdown,
  icon_url: project.icon,
  categories: [project.category],
  additional_categories: [],
  loaders: unique(project.versions.flatMap(({ loaders }) => loaders)),
  game_versions: unique(project.versions.flatMap(({ gameVersions }) => gameVersions)),
  client_side: project.clientSide,
  server_side: project.serverSide,
  downloads: project.downloads,
  followers: 12,
  license: { id: 'MIT', name: 'MIT License', url: null },
  gallery: [{ url: project.icon, featured: true, title: 'A picture', description: null, created: '2024-01-01T00:00:00Z', ordering: 0 }],
  published: '2024-01-01T00:00:00Z',
  updated: project.versions[0]?.date ?? '2024-01-01T00:00:00Z',
  versions: project.versions.map(({ modrinthId }) => modrinthId).reverse(),
  issues_url: null,
  source_url: `https://git.example/${project.slug}`,
  wiki_url: null,
  discord_url: null,
  donation_urls: [],
})

/**
 * Values that search() accepts as the order. Hits keep the order of the catalogue whichever of
 * them is given.
 */
const SORTS = ['relevance', 'downloads', 'follows', 'newest', 'updated']

function search(projects: StockedProject[], query: URLSearchParams) {
  const [index, offset, limit] = [query.get('index') ?? 'relevance', Number(query.get('offset') ?? 0), Number(query.get('limit') ?? 10)]
  if (!SORTS.includes(index)) throw new Refusal(400, `No order ${index}`)
  // The negation refuses NaN as well. A limit of 0 is allowed, and gives no hits but the full
  // total_hits.
  if (!(limit >= 0 && limit <= 100)) throw new Refusal(400, 'limit is not between 0 and 100')
  // Every group has to match, each through at least one of its facets:
  // [["categories:fabric","categories:forge"],["versions:1.20.1"]] asks for fabric or forge, and
  // also for 1.20.1.
  const facets: string[][] = JSON.parse(query.get('facets') ?? '[]')
  const words = (query.get('query') ?? '').toLowerCase()
  const matches = projects.filter((project) => {
    const values = facetsOf(project)
    return (
      `${project.title} ${project.summary}`.toLowerCase().includes(words) &&
      facets.every((alternatives) =>
        alternatives.some((facet) => {
          // Name and value can be separated by a colon or an equals sign, and quotes around the
          // value are dropped below: versions='1.20.1' gives the name versions and the value
          // 1.20.1.
          const [name, value] = facet.split(/[:=]/) as [string, string]
          return need(values[name], `The facet ${name}`).includes(value.replaceAll("'", ''))
        }),
      )
    )
  })
  return { hits: matches.slice(offset, offset + limit).map(describeHit), offset, limit, total_hits: matches.length }
}

/**
 * Gives the values by which search() can filter. Most come from describeProject(), so that filters
 * agree with what projects show. Loaders count as categories here, as they do in hits.
 */
function facetsOf(project: StockedProject): Record<string, string[]> {
  const { categories, loaders, game_versions, client_side, server_side, project_type } = describeProject(project)
  return {
    categories: [...categories, ...loaders],
    versions: game_versions,
    project_type: [project_type],
    client_side: [client_side],
    server_side: [server_side],
    license: ['mit'],
  }
}

/**
 * Hits differ from projects in some names and meanings. Their versions are game versions, while
 * describeProject() lists ids of versions under that name, and their categories include the
 * loaders, which display_categories leaves out.
 */
function describeHit(project: StockedProject) {
  const { id, game_versions, categories, loaders, followers, published, updated, ...described } = describeProject(project)
  const { slug, project_type, title, description, icon_url, client_side, server_side, downloads } = described
  return {
    ...{ slug, project_type, title, description, icon_url, client_side, server_side, downloads },
    project_id: id,
    author: USER.username,
    categories: [...categories, ...loaders],
    display_categories: categories,
    versions: game_versions,
    follows: followers,
    date_created: published,
    date_modified: updated,
    license: 'MIT',
    gallery: [project.icon],
  }
}

const icon = '<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2"><circle cx="12" cy="12" r="9"/></svg>'

/**
 * A game version is major if it is a release with fewer than three parts: 1.20 would be, 1.20.1 is
 * not. The versions of THIS_YEAR come first, in the reverse order of their keys, followed by the
 * older ones.
 */
const TAGS = {
  category: (
    [
      ['utility', 'mod', 'categories'],
      ['library', 'mod', 'categories'],
      ['optimization', 'mod', 'categories'],
      ['realistic', 'resourcepack', 'categories'],
      ['16x', 'resourcepack', 'resolutions'],
      ['fantasy', 'shader', 'categories'],
      ['adventure', 'modpack', 'categories'],
    ] as const
  ).map(([name, project_type, header]) => ({ name, project_type, header, icon })),
  gameVersion: [...Object.keys(THIS_YEAR).reverse(), '1.20.1', '1.12.2', '1.5.2'].map((version) => ({
    version,
    version_type: isSnapshot(version) ? 'snapshot' : 'release',
    date: '2023-06-12T13:25:51Z',
    major: !isSnapshot(version) && version.split('.').length < 3,
  })),
  loader: ['fabric', 'forge', 'quilt', 'neoforge'].map((name) => ({ name, icon, supported_project_types: ['mod', 'modpack'] })),
}
