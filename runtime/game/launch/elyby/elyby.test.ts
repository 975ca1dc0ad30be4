/*
 * Exercises the way an Ely.by build goes from the list of builds, through download and
 * installation, into the libraries of a launch. Each test gets its own launcher app, whose data
 * and game folders lie below one test folder and whose `fetch` is the mock `send`. What one call
 * writes to that folder, such as the cached list or an installed library, therefore steers the
 * next call in the same test. The last test needs neither network nor files, as it hands a stub of
 * the service to the launch hook.
 */
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { createArchive } from '#tests/support/createArchive'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kGameDataPath } from '../../../core/registry/keys.ts'
import { checksum } from '../../../files/checksum.ts'
import { kResourceWorker, type ResourceWorker } from '../../../resources/ResourceWorker.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { LaunchPayload } from '../LaunchMiddleware.ts'
import { findBuild, refreshBuilds } from './elyByBuilds.ts'
import { createAuthlibReplacement } from './elyByPlugin.ts'
import { ElyByService } from './ElyByService.ts'

/**
 * The reset before each test drops both the prepared answers and the recorded calls, so counts
 * such as `toHaveBeenCalledTimes(1)` start at zero.
 */
const send = vi.fn<(url: string, options?: RequestInit) => Promise<Response>>()
let root: string
let launcher: ReturnType<typeof createTestApp>

// The worker is reduced to `checksum`, which runs directly in the test. Code that calls another
// method of the worker fails here until that method is added.
beforeEach(() => {
  root = createTestFolder()
  send.mockReset()
  launcher = createTestApp()
  Object.assign(launcher.app, { appDataPath: root, fetch: send })
  launcher.app.registry
    .register(kGameDataPath, (...parts) => join(root, 'games', ...parts))
    .register(kResourceWorker, { checksum } as unknown as ResourceWorker)
})

/** Creates a response with a URL. Only real responses have one, so the field is defined here. */
const answer = (content: BodyInit, status = 200, url = 'https://ely.by/') => Object.defineProperty(new Response(content, { status }), 'url', { value: url })

/**
 * The jar lies in a folder beside an unrelated file, so the installer has to search the archive
 * for it. The mock returns the same response for every call, and the body of a response can be
 * read only once. Each expected download therefore needs its own call of this function.
 */
const answerWithBuild = async (name = 'authlib-4.0.43-ely.jar') =>
  send.mockResolvedValue(answer(new Uint8Array(await createArchive({ 'read me.txt': '', [`folder/${name}`]: 'patched' }))))

// No list has been cached, so the built-in one decides. 1.21.2 has an entry of its own, while
// 1.20.4 has none and falls to the prefix 1.20. For 1.7.2, the first of two equal entries wins,
// which is the one for Forge. 1.1 is shorter than 1.12 and so does not start with it, which leaves
// no build.
test.each([
  ['1.21.2', '1.21.2-authlib'],
  ['1.20.4', '1.20-authlib'],
  ['1.12.2', '1.12-1.15-authlib'],
  ['1.7.2', '1_7_2_forge'],
  ['1.1', undefined],
])('%s takes the build %s', async (minecraft, id) => {
  expect((await findBuild(launcher.app, minecraft))?.id).toBe(id)
})

// Both answers are written to the cache, as ids are checked on reading and not on writing. The
// second list therefore replaces the first, and its id fails the check because it begins with a
// dot. `findBuild` then uses the built-in list, which has nothing for 1.1.
test('a newer list of builds is taken over, unless it leads elsewhere', async () => {
  const refresh = (id: string) => {
    send.mockResolvedValueOnce(Response.json([{ minecraft: '1.1', id }], { headers: { etag: 'second' } }))
    return refreshBuilds(launcher.app, 'https://maker.example/builds')
  }
  await refresh('1.1-authlib')
  expect(await findBuild(launcher.app, '1.1')).toMatchObject({ id: '1.1-authlib' })
  await refresh('../../evil')
  // The tag comes from the cache file that the first refresh wrote, so this also shows that tag
  // and list are stored together.
  expect(send).toHaveBeenLastCalledWith(expect.anything(), { headers: { 'If-None-Match': 'second' } })
  expect(await findBuild(launcher.app, '1.1')).toBeUndefined()
})

// 1.20.1 has no entry of its own and takes the build for 1.20. The version 4.0.43 appears only in
// the name of the jar within the archive, from which the library's version and path have to
// follow.
test('a build is fetched once, and again when it is damaged', async () => {
  const service = await launcher.app.registry.getOrCreate(ElyByService)
  await answerWithBuild()
  const path = 'com/mojang/authlib/4.0.43/authlib-4.0.43-elyby.jar'
  const sha1 = createHash('sha1').update('patched').digest('hex')
  const library = await service.installAuthlib('1.20.1')
  expect(library).toMatchObject({ version: '4.0.43', classifier: 'elyby', download: { url: '', path, sha1, size: 7 } })
  expect(send.mock.calls).toEqual([['https://ely.by/minecraft/system/1.20-authlib.zip', expect.anything()]])

  // No new answer is prepared, and the body of the first is used up, so the library can only come
  // from the disk.
  expect(await service.installAuthlib('1.20.1')).toEqual(library)
  expect(send).toHaveBeenCalledTimes(1)
  const file = join(root, 'games/libraries', path)
  // The damaged content has 7 bytes, just like the proper one. The size cannot give it away, only
  // the checksum can.
  writeFileSync(file, 'damaged')
  await answerWithBuild()
  expect(await service.installAuthlib('1.20.1')).toEqual(library)
  expect(readFileSync(file, 'utf8')).toBe('patched')
})

// The cases are functions because each of the three attempts needs a new response with an unread
// body. The errors of all attempts are expected together, in one error with a list.
test.each([
  ['a missing build', () => answer('', 404), 'ElyAuthlibNotFoundError'],
  ['one that came unencrypted', () => answer('', 200, 'http://ely.by/'), 'ElyAuthlibInstallError'],
  ['a page in its place', () => answer('<html>'), 'InvalidZipFile'],
])('%s is asked for three times, and nothing is installed', async (_case, create, name) => {
  const service = await launcher.app.registry.getOrCreate(ElyByService)
  send.mockImplementation(async () => create())
  await expect(service.installAuthlib('1.20.1')).rejects.toMatchObject({ errors: [{ name }, { name }, { name }] })
  expect(existsSync(join(root, 'games'))).toBe(false)
})

test('a launch does not wait for a network that swallows everything', async () => {
  const service = await launcher.app.registry.getOrCreate(ElyByService)
  // Taken before the spy replaces it, so that the mock can still create a real signal. That signal
  // fires after 50 milliseconds, which keeps the test short.
  const { timeout } = AbortSignal
  vi.spyOn(AbortSignal, 'timeout').mockImplementationOnce(() => timeout(50))
  // This request settles only through its signal. If the service passed none, the installation
  // would hang until the test runner gave up.
  send.mockImplementation((_url, { signal } = {}) => new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))))
  await expect(service.installAuthlib('1.20.1')).rejects.toMatchObject({ name: 'TimeoutError' })
  // Unlike the failures above, a timeout is not followed by further attempts, which would multiply
  // the wait before the game starts.
  expect(send).toHaveBeenCalledTimes(1)
})

// The hook changes the list of libraries in place, so the test keeps the array and looks at its
// middle entry afterwards. The length shows that the library was replaced and not added, and the
// comparison by identity shows that the very object from the service was put in.
test('only games of players of Ely.by get the patched library, in the place of one that it can stand in for', async () => {
  const patched = { version: '4.0.43', classifier: 'elyby' }
  const hook = createAuthlibReplacement(async () => ({ installAuthlib: async () => patched as never }))
  async function launch(authority: string, own = '4.0.40', request: Partial<LaunchRequest> = {}) {
    const libraries = ['org.example:first:1', `com.mojang:authlib:${own}`, 'org.example:last:1'].map(LibraryInfo.resolve)
    const payload = { side: 'client', version: { libraries, minecraftVersion: '1.20.1' } } as unknown as LaunchPayload
    await hook.onBeforeLaunch({ ...request, user: { authority } } as LaunchRequest, payload, {})
    expect(libraries).toHaveLength(3)
    return libraries[1] === (patched as object)
  }
  const elyby = 'https://authserver.ely.by/api/authlib-injector'
  // The major versions decide: 4.0.40 gives way to 4.0.43, while 6.0.54 stays. An address that has
  // the name of the server only in its path does not count as Ely.by.
  expect(await launch(elyby)).toBe(true)
  expect(await launch(elyby, '6.0.54')).toBe(false)
  expect(await launch(elyby, undefined, { disableElyByAuthlib: true })).toBe(false)
  expect(await launch('https://evil.example/authserver.ely.by')).toBe(false)
  expect(await launch('x://dev')).toBe(false)
})
