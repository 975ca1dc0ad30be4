/*
 * Installs OptiFine and LabyMod through the install service against a simulated internet, and
 * starts several of the results to see what the game receives. One world serves all tests, while
 * each test gets its own service from `setUp`, with the plain game already installed. Tests make
 * chosen URLs fail with `world.disturb` just before the call that they examine, and `world.calm`
 * ends this where later steps need the network.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createInstallService, play } from '#tests/support/createInstallService'
import { createTestFolder } from '#tests/support/folders'
import { serveForge } from '#tests/world/loaders/forge'
import { serveLabyMod } from '#tests/world/loaders/labyMod'
import { serveOptifine } from '#tests/world/loaders/optifine'
import { serveMinecraft } from '#tests/world/minecraft'
import { World } from '#tests/world/World'

let world: World
let minecraft: Awaited<ReturnType<typeof serveMinecraft>>

// The game is served first, because the Forge and LabyMod servers build on what `serveMinecraft`
// returns.
beforeAll(async () => {
  world = await World.start()
  minecraft = await serveMinecraft(world)
  await serveForge(world, minecraft)
  await serveOptifine(world)
}, 120_000)
afterAll(() => world.close())

/**
 * Installs the plain game first, as OptiFine is patched from its jar and inherits from its
 * version. `game` must be one of the versions that the world serves.
 */
async function setUp(game: string, settings = {}) {
  const created = await createInstallService(world, settings)
  await created.service.installMinecraft(minecraft.versions.find(({ id }) => id === game)!)
  return created
}

test.each(['mojang', 'bmcl'])('OptiFine alone is patched for its game; with the preference "%s"', async (apiSetsPreference) => {
  const created = await setUp('1.20.1', { apiSetsPreference })
  const id = await created.service.installOptifine({ mcversion: '1.20.1', type: 'HD_U', patch: 'I6', inheritFrom: '1.20.1' })
  expect(id).toBe('1.20.1-Optifine_HD_U_I6')
  // With "bmcl", OptiFine's own site is asked first; with "mojang", the mirror is enough. The
  // requests of the whole file add up in `world.requests`, so the "mojang" case has to run before
  // any test that contacts the site.
  expect(world.requests.some(({ url }) => url.host === 'optifine.net')).toBe(apiSetsPreference === 'bmcl')
  expect(await created.versions.getLocalVersion(id)).toMatchObject({ optifine: 'HD_U_I6', forge: '' })
  const report = await play(created, id)
  expect(report.arguments).toEqual(expect.arrayContaining(['--tweakClass', 'optifine.OptiFineTweaker']))
  // The jar of OptiFine names its own launch wrapper, here 2.3, which then takes the place of
  // Minecraft's wrapper 1.12 in the libraries.
  expect(report.properties['java.class.path']).toContain('launchwrapper-of-2.3.jar')
})

test.each([
  ['mojang', /HD_U\/I6/],
  ['bmcl', /adloadx/],
])('where the source that "%s" prefers is away, OptiFine comes from the other', async (apiSetsPreference, preferred) => {
  const { service } = await setUp('1.20.1', { apiSetsPreference })
  // Each pattern hits just one source: the mirror's path ends in type and patch, while the site's
  // page is `adloadx`. The installation can therefore succeed only through the other one.
  world.disturb(preferred, { status: 404 }, 1)
  expect(await service.installOptifine({ mcversion: '1.20.1', type: 'HD_U', patch: 'I6' })).toBe('1.20.1-Optifine_HD_U_I6')
})

test('OptiFine is put on Forge, and a repair keeps both', async () => {
  const created = await setUp('1.12.2')
  const { service, versions } = created
  const inheritFrom = await service.installForge({ mcversion: '1.12.2', version: '14.23.5.2860' })
  const id = await service.installOptifine({ mcversion: '1.12.2', type: 'HD_U', patch: 'G5', inheritFrom })
  const check = async () => {
    expect(await versions.getLocalVersion(id)).toMatchObject({ optifine: 'HD_U_G5', forge: '14.23.5.2860', inheritances: [id, inheritFrom, '1.12.2'] })
    const report = await play(created, id)
    expect(report.brand).toBe('Forge for 1.12.2')
    // The order matters: Forge's tweaker comes from the parent version, and OptiFine's is added by
    // the version on top. A lost parent argument would show here as a missing first entry.
    expect(report.arguments.filter((word) => word.endsWith('Tweaker'))).toEqual([
      'net.minecraftforge.fml.common.launcher.FMLTweaker',
      'optifine.OptiFineForgeTweaker',
    ])
  }
  await check()
  const { libraries } = await versions.resolveLocalVersion(id)
  // Overwriting the files keeps them present but changes their digests, so the diagnosis has to
  // compare content and not mere existence.
  for (const { path } of libraries.filter(({ name }) => /forge|Optifine/.test(name))) writeFileSync(created.folder.getLibraryByPath(path), 'damaged')
  const issues = await created.diagnosis.diagnoseLibraries(await versions.resolveLocalVersion(id))
  expect(issues.map(({ library }) => library.artifactId).sort()).toEqual(['Optifine', 'forge'])
  await service.reinstall(id)
  await check()
})

test('OptiFine among the mods of instances is one file, which is kept until there is a sound new one', async () => {
  const { service, folder } = await setUp('1.20.1')
  const instances = [createTestFolder(), createTestFolder()]
  const version = { mcversion: '1.20.1', type: 'HD_U', patch: 'I6' }
  const file = join('mods', 'OptiFine-1.20.1_HD_U_I6.jar')
  mkdirSync(join(instances[0]!, 'mods'))
  // A file already stands at the target in the first instance, so this also covers the replacement
  // of an earlier OptiFine.
  writeFileSync(join(instances[0]!, file), 'an older build')
  for (const instancePath of instances) await service.installOptifineAsMod({ ...version, instancePath })
  // Counts GET requests alone, since the size check for the second instance sends a HEAD request
  // to the same URL.
  const downloads = () => world.requests.filter(({ method, url }) => method === 'GET' && url.pathname.endsWith('/I6'))
  expect(downloads()).toHaveLength(1)
  const [first, second] = instances.map((path) => statSync(join(path, file)))
  // Equal inode numbers show that both mods are hard links to one file and not two copies.
  expect(first!.ino).toBe(second!.ino)

  // Without a network, the OptiFine jar from the earlier download is used.
  world.disturb(/optifine/i, { status: 503 })
  // The failed size check yields no size, so the jar on disk is taken as current.
  await service.installOptifineAsMod({ ...version, instancePath: createTestFolder() })
  world.calm()

  // A web page with status 200 passes as a successful answer, so only the check of the zip format
  // can reject it.
  world.disturb(/HD_U\/I6|downloadx/, { body: '<html>Please wait</html>' })
  await expect(service.installOptifineAsMod({ ...version, instancePath: instances[0]! })).rejects.toThrow('Invalid zip')
  await expect(service.installOptifine(version)).rejects.toThrow('Invalid zip')
  world.calm()
  // A zip file begins with "PK". The other instance still has the earlier jar, although the
  // download of a new one failed.
  expect(readFileSync(join(instances[1]!, file)).subarray(0, 2).toString()).toBe('PK')
  expect(existsSync(folder.getVersionRoot('1.20.1-Optifine_HD_U_I6'))).toBe(false)
})

test.each([
  ['no button', '<p>Come back later</p>'],
  ['a link to elsewhere', '<div class="downloadButton"><a href="https://evil.example/OptiFine.jar">Download</a></div>'],
  ['a link without encryption', '<div class="downloadButton"><a href="http://optifine.net/downloadx">Download</a></div>'],
])('a page of the site with %s offers no download', async (_what, body) => {
  const { service } = await setUp('1.20.1', { apiSetsPreference: 'bmcl' })
  // The mirror has to fail too, otherwise it would deliver the jar and hide the error of the page.
  world.disturb(/adloadx/, { body }, 1).disturb(/HD_U\/I6/, { status: 404 }, 2)
  await expect(service.installOptifine({ mcversion: '1.20.1', type: 'HD_U', patch: 'I6' })).rejects.toThrow('offers no download')
})

test('LabyMod starts with the same game as all others', async () => {
  const manifest = await serveLabyMod(world, minecraft)
  const created = await setUp('1.20.1')
  const { service, versions, diagnosis, root } = created
  const id = await service.installLabyModVersion({ manifest, minecraftVersion: '1.20.1' })
  expect(id).toBe('LabyMod-4-1.20.1-abc123')
  expect(await versions.getLocalVersion(id)).toMatchObject({ minecraft: '1.20.1', labyMod: '4.2.10' })
  expect(await play(created, id)).toMatchObject({ brand: 'LabyMod' })
  // An undefined result means that the diagnosis finds nothing to complain about in the game's
  // jar.
  expect(await diagnosis.diagnoseJar(await versions.resolveLocalVersion(id))).toBeUndefined()
  expect(existsSync(join(root, 'labymod-neo/assets/shared.jar'))).toBe(true)
  await expect(service.installLabyModVersion({ manifest, minecraftVersion: '1.8.9' })).rejects.toMatchObject({ name: 'VersionInfoNotFoundError' })
})
