/*
 * Checks both market clients against a fake `fetch`, without a network. Two tables pair a call
 * with the request it must send, and one shared test body for each client runs through its table.
 * The remaining tests cover the encoding of ids, the errors for refused requests, and answers with
 * gaps or of the wrong kind. Each test makes its own fake, so none depends on the order of the
 * others.
 */
import { expect, test, vi } from 'vitest'
import { CurseforgeApiError, CurseforgeV1Client } from './CurseforgeV1Client.ts'
import { ModerinthApiError, ModrinthV2Client } from './ModrinthV2Client.ts'

/**
 * Swallows rejections in tests that look only at the request: the fake's standard answer need not
 * fit what a method expects, and by then the request has been recorded.
 */
const ignore = () => {}

/** Creates clients whose requests all get the same answer, and `sent`, which returns the last request. */
function createMarket(status = 200, body: unknown = { data: 'data' }) {
  // A new `Response` is made for each call, because a body can be read only once. The constructor
  // throws if status 204 comes with a body, hence the null.
  const fetch = vi.fn(async (_url: string, _options?: RequestInit) => new Response(status === 204 ? null : JSON.stringify(body), { status }))
  const sent = () => {
    const [url, { method, body, headers }] = fetch.mock.lastCall as [string, RequestInit & { headers: Record<string, string> }]
    // Decoding makes the expected addresses readable, but leaves the `+` that `URLSearchParams`
    // writes for a space: `a b` shows up as `a+b`. A request without a body gives `undefined`
    // instead of failing in `JSON.parse`.
    return { call: `${method} ${decodeURIComponent(url).replace('http://launcher/v1', '')}`, body: body && JSON.parse(body as string), headers }
  }
  return {
    modrinth: new ModrinthV2Client({ fetch: fetch as typeof globalThis.fetch }),
    curseforge: new CurseforgeV1Client('', { fetch: fetch as typeof globalThis.fetch }),
    sent,
  }
}

/**
 * Each row holds the test's name, the call, the expected method and address, and the expected body
 * if there is one.
 */
const modrinthCalls: [string, (client: ModrinthV2Client) => Promise<unknown>, string, object?][] = [
  ['a search', (client) => client.searchProjects({}), 'GET /modrinth/search?query=&filter=&index=downloads&offset=0&limit=10'],
  [
    'a search for a text',
    (client) => client.searchProjects({ query: 'a b', offset: 20, facets: '[["a"]]' }),
    'GET /modrinth/search?query=a+b&filter=&index=relevance&offset=20&limit=10&facets=[["a"]]',
  ],
  ['a local project', (client) => client.getProject('local-abc'), 'GET /modrinth/project/abc'],
  ['all versions', (client) => client.getProjectVersions('a'), 'GET /modrinth/project/a/versions'],
  [
    'some versions',
    (client) => client.getProjectVersions('a', { loaders: ['fabric'], featured: false }),
    'GET /modrinth/project/a/versions?loaders=["fabric"]&featured=false',
  ],
  [
    'newer versions of files',
    (client) => client.getLatestVersionsFromHashes(['1']),
    'POST /modrinth/version_files/update',
    { hashes: ['1'], loaders: [], game_versions: [] },
  ],
  [
    'a newer version of a file',
    (client) => client.getLatestProjectVersion('1'),
    'POST /modrinth/version_file/1/update?algorithm=sha1',
    { loaders: [], game_versions: [] },
  ],
  ['a new collection', (client) => client.createCollection('a', '', []), 'POST /modrinth/v3/collection', { name: 'a', projects: [] }],
]

test.each(modrinthCalls)('Modrinth is asked for %s', async (_name, call, expected, body) => {
  const { modrinth, sent } = createMarket()
  await call(modrinth).catch(ignore)
  // A row without a body requires that none was sent. For the others, `toMatchObject` allows more
  // fields in the body than the row lists.
  expect(sent()).toMatchObject({ call: expected, body })
})

/**
 * The loader 0 appears in two rows on purpose of contrast: `searchMods` drops it, while
 * `getModFiles` sends it as `modLoaderType=0`.
 */
const curseforgeCalls: [string, (client: CurseforgeV1Client) => Promise<unknown>, string, object?][] = [
  [
    'a text',
    (client) => client.searchMods({ searchFilter: 'a', classId: 0, modLoaderType: 0 }),
    'GET /curseforge/mods/search?gameId=432&searchFilter=a&sortOrder=desc&index=0&pageSize=25',
  ],
  [
    'projects for some loaders',
    (client) => client.searchMods({ sortField: 3, modLoaderTypes: ['Forge', 'Fabric'], slug: 'a' }),
    'GET /curseforge/mods/search?gameId=432&sortField=3&sortOrder=desc&modLoaderTypes=[Forge,Fabric]&index=0&pageSize=25&slug=a',
  ],
  ['all files', (client) => client.getModFiles({ modId: 1 }), 'GET /curseforge/mods/1/files?gameVersion=&gameVersionTypeId=&index=&pageSize='],
  [
    'files for any loader',
    (client) => client.getModFiles({ modId: 1, modLoaderType: 0 }),
    'GET /curseforge/mods/1/files?gameVersion=&modLoaderType=0&gameVersionTypeId=&index=&pageSize=',
  ],
  ['fingerprints', (client) => client.getFingerprintsMatchesByGameId(432, [1]), 'POST /fingerprints/432', { fingerprints: [1] }],
]

test.each(curseforgeCalls)('CurseForge is asked for %s', async (_name, call, expected, body) => {
  const { curseforge, sent } = createMarket()
  await call(curseforge).catch(ignore)
  // The headers are checked for GET and POST alike, as the content type of a JSON body must be
  // added to the client's own headers and not replace them.
  expect(sent()).toMatchObject({ call: expected, body, headers: { 'x-api-key': '', accept: 'application/json' } })
})

test('ids cannot lead to other addresses', async () => {
  const fetch = vi.fn(async () => new Response('{}'))
  await new ModrinthV2Client({ fetch: fetch as typeof globalThis.fetch, baseUrl: 'http://a.org/v2' }).getProject('../user?a').catch(ignore)
  // Compares the raw address, since `sent` decodes it and would hide whether the slash and the
  // question mark were escaped.
  expect(fetch).toHaveBeenCalledWith('http://a.org/v2/project/..%2Fuser%3Fa', expect.anything())
})

test('what a market refuses is an error with all that it said', async () => {
  // Following accepts any success, so 204 must resolve; a rejection here would fail the test.
  await createMarket(204).modrinth.followProject('a')
  // A search accepts only 200, so even 201 is refused. The text is sent as JSON, which is why the
  // quotes are part of the expected body.
  const { modrinth, curseforge } = createMarket(201, 'later')
  const url = 'http://launcher/v1/modrinth/search?query=&filter=&index=downloads&offset=0&limit=10'
  // Turns the rejection into a value, so that several checks can examine the same error. If the
  // search succeeded, its result would fail the first of them.
  const refusal = await modrinth.searchProjects({}).catch((error) => error)
  expect(refusal).toBeInstanceOf(ModerinthApiError)
  expect(refusal).toMatchObject({ name: 'ModerinthApiError', url, status: 201, body: '"later"' })
  expect(refusal.message).toBe(`Fail to fetch modrinth api ${url}. Status=201. "later"`)
  await expect(curseforge.getMod(1)).rejects.toBeInstanceOf(CurseforgeApiError)
})

test('what a market leaves out costs one field, and a page in its place is an error', async () => {
  // Covers different gaps: null for a text and a list, a null item inside a list, a text where a
  // list belongs, and a null that must survive, in `license`.
  const gaps = { id: 'a', title: null, gallery: null, categories: [null, 'magic'], loaders: 'none', license: null }
  const project = await createMarket(200, gaps).modrinth.getProject('a')
  expect(project).toMatchObject({ id: 'a', title: '', gallery: [], categories: ['magic'], loaders: [], license: null })
  // The defaults must also reach versions keyed by digest: the null file disappears, and the other
  // one gets an empty name and empty hashes.
  expect(await createMarket(200, { a: { id: 'b', files: [null, { hashes: null }] } }).modrinth.getProjectVersionsByHash(['a'])).toMatchObject({
    a: { id: 'b', files: [{ filename: '', hashes: {} }], game_versions: [] },
  })
  // The null project is dropped and the other keeps its id. The answer has no `pagination` at all,
  // yet its total must read as 0.
  const { data, pagination } = await createMarket(200, { data: [null, { id: 1, authors: null, links: null }] }).curseforge.searchMods({})
  expect(data).toMatchObject([{ id: 1, authors: [], links: {}, latestFilesIndexes: [] }])
  expect(pagination.totalCount).toBe(0)

  // A web page with status 200 passes the status check and fails only as an answer, so the error
  // carries 200 and the page's text.
  const signIn = vi.fn(async () => new Response('<!DOCTYPE html>'))
  const asked = new ModrinthV2Client({ fetch: signIn as typeof globalThis.fetch }).getProjects(['a'])
  await expect(asked).rejects.toMatchObject({ name: 'ModerinthApiError', status: 200, body: '<!DOCTYPE html>' })
  // This answer is valid JSON of the wrong shape. It must be refused where a page of results is
  // expected and where a plain list is, by both clients, and not be filled up into an empty
  // result.
  const { modrinth, curseforge } = createMarket(200, { error: 'Sign in' })
  for (const call of [modrinth.searchProjects({}), modrinth.getProjects(['a']), curseforge.searchMods({}), curseforge.getMods([1])]) {
    await expect(call).rejects.toMatchObject({ status: 200, body: '{"error":"Sign in"}' })
  }
})
