/*
 * Provides everything that the pictures show, in three stages. `furnishWorld` sets up the answers
 * of the servers, `furnishHome` writes the files that the launcher finds at its start, and
 * `furnishGames` lets the running launcher create and install games. The last stage takes the
 * versions and the catalogue that the first returns, so games are filled with the same mod files
 * that the markets offer.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Home } from '../driver/Home.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { createArchive } from '../support/createArchive.ts'
import { serveFTB } from '../world/ftb.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import type { ShopProject } from '../world/markets/catalogue.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { serveNews } from '../world/news.ts'
import type { World } from '../world/World.ts'
import { serveAuthlibInjector, serveYggdrasil } from '../world/yggdrasil.ts'
import { BANNER, drawBanner, longText } from './longText.ts'

const WORLDS = join(import.meta.dirname, '../../runtime/formats/testData/worlds.zip')
/**
 * Takes the loader version from the served ones, so that it can be installed from the world's
 * servers.
 */
const FABRIC = { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric }

const UPDATES = 'https://updates.example'
/**
 * The update address has to match the one under which `furnishWorld` offers its release, so both
 * use the same constant.
 */
export const SERVICES = { ...MARKET_KEYS, UPDATE_BASE_URL: UPDATES }

/** Creates a mod for Fabric to show in pictures. The same arguments give the same file. */
const createMod = (id: string, name: string, version: string, depends = {}) =>
  createArchive({ 'fabric.mod.json': { schemaVersion: 1, id, name, version, depends, description: `${name} for every island.`, authors: ['Alex'] } })

/**
 * Contains nothing but the metadata, which is enough for a pack that is listed but never used in a
 * game.
 */
const createPack = (description: string) => createArchive({ 'pack.mcmeta': { pack: { pack_format: 15, description } } })

/**
 * Builds the offers of the markets, with mods, packs, a shader and a world. Lanterns exists in two
 * versions: both require Glow, but only 2.0 also names Windmills, as optional. `furnishGames`
 * installs Lanterns 1.0 without Glow, so that the game has both a newer version to find and a
 * missing dependency.
 */
async function createProjects(): Promise<ShopProject[]> {
  // Returns the file inside an object, so that it can be spread into a version beside its other
  // properties.
  const file = (name: string, content: Buffer) => ({ file: { name, content } })
  // The index lists no files, so the pack needs no downloads of mods. Its only content is the text
  // file among the overrides.
  const modpack = (name: string) =>
    createArchive({
      'modrinth.index.json': { name, versionId: '1.0', dependencies: { minecraft: '1.20.1', 'fabric-loader': LOADER_VERSIONS.fabric }, files: [] },
      'overrides/config/islands.txt': 'many',
    })
  // The modpacks at the end get their slugs from their titles, such as `sky-islands` for "Sky
  // Islands". Only the first space is replaced, which is enough for titles of two words.
  return [
    {
      slug: 'lanterns',
      title: 'Lanterns',
      description: { markdown: 'It lights up **caves**.', html: 'It lights up <b>caves</b>.' },
      versions: [
        {
          number: '2.0',
          ...file('lanterns-2.0.jar', await createMod('lanterns', 'Lanterns', '2.0')),
          dependencies: { glow: 'required', windmills: 'optional' },
        },
        { number: '1.0', ...file('lanterns-1.0.jar', await createMod('lanterns', 'Lanterns', '1.0')), dependencies: { glow: 'required' } },
      ],
    },
    { slug: 'glow', title: 'Glow', category: 'library', versions: [{ number: '1.0', ...file('glow-1.0.jar', await createMod('glow', 'Glow', '1.0')) }] },
    { slug: 'windmills', title: 'Windmills', versions: [{ number: '1.0', ...file('windmills-1.0.jar', await createMod('windmills', 'Windmills', '1.0')) }] },
    {
      slug: 'windmillworks',
      title: 'WindmillsAndWatermills',
      description: longText,
      versions: [{ number: '1.0', ...file('windmillworks.jar', await createMod('windmillworks', 'WindmillsAndWatermills', '1.0')) }],
    },
    { slug: 'stones', title: 'Stones', kind: 'resourcepack', versions: [{ number: '1.0', ...file('stones.zip', await createPack('Stones')) }] },
    {
      slug: 'shine',
      title: 'Shine',
      kind: 'shader',
      versions: [{ number: '1.0', loaders: ['iris'], ...file('shine.zip', await createArchive({ 'shaders/shaders.properties': '' })) }],
    },
    {
      slug: 'harbour',
      title: 'Harbour',
      kind: 'world',
      versions: [{ number: '1.0', ...file('harbour.zip', await createArchive({ 'Harbour/level.dat': '' })) }],
    },
    ...(await Promise.all(
      ['Sky Islands', 'Deep Caves', 'Old Roads', 'Quiet Farms'].map(async (title): Promise<ShopProject> => ({
        slug: title.toLowerCase().replace(' ', '-'),
        title,
        kind: 'modpack',
        ...(title === 'Old Roads' && { description: longText }),
        versions: [{ number: '1.0', gameVersions: ['1.20.1'], loaders: ['fabric'], changelog: 'New islands', ...file('pack.mrpack', await modpack(title)) }],
      })),
    )),
  ]
}

/**
 * Has to run before `furnishGames`, which needs the returned versions and catalogue.
 */
export async function furnishWorld(world: World) {
  const { versions } = await serveMinecraft(world)
  await serveModLoaders(world)
  await serveJavaRuntimes(world)
  await serveAuthlibInjector(world)
  serveYggdrasil(world, { username: 'alex@mail.example', password: 'open sesame', name: 'Alex' })
  // Answers each request to the banner's host with the same drawing, whatever the path.
  world.on(new URL(BANNER).hostname, () => ({ headers: { 'content-type': 'image/svg+xml' }, body: drawBanner() }))
  serveNews(world, ['Trials', 'A new snapshot', 'The sound of rain'])
  // Makes the launcher show its dialog about a new version. `furnishGames` relies on that dialog,
  // as it waits for its button to click it. Only the description of the release is offered here,
  // not the archive it names.
  const release = { tag_name: '2.0.0', version: '2.0.0', published_at: '2024-06-30', assets: [{ name: 'app-2.0.0-linux.asar' }] }
  world.offer(`${UPDATES}/latest-linux.json`, JSON.stringify(release))
  const files = [{ path: './config/', name: 'quests.txt', content: 'all of them' }]
  serveFTB(world, [{ id: 5, name: 'Quest Book', versions: [{ id: 50, name: '2.0', minecraft: '1.20.1', files }] }])
  return { versions, ...serveMarkets(world, await createProjects()) }
}

const createAccount = (name: string, authority: string, rest = {}) => {
  const profiles = { [name]: { id: name, name, textures: { SKIN: { url: '' } }, uploadable: authority === 'x://dev' ? [] : ['skin', 'cape'] } }
  return { id: `${authority}#${name}`, username: name, authority, invalidated: false, expiredAt: -1, profiles, selectedProfile: name, ...rest }
}

/** Writes the files of the home folder that exist before the launcher starts for the pictures. */
export async function furnishHome(home: Home, settings: object) {
  await home.skipSetup(settings)
  const users = [createAccount('Alex', 'x://dev'), createAccount('Robin', 'https://accounts.example/api/yggdrasil', { invalidated: true, expiredAt: 1 })]
  // The users are stored by id, so two accounts with the same authority and name would become one.
  await write(join(home.data, 'user.json'), JSON.stringify({ users: Object.fromEntries(users.map((user) => [user.id, user])) }))
  const manifest = { name: 'Sky Islands', versionId: '1.0', dependencies: { minecraft: '1.20.1' }, files: [] }
  // Describes a second Minecraft folder inside the home. Harbour has a game folder of its own,
  // while the other profile names none.
  const profiles = {
    latest: { type: 'latest-release', name: '', lastVersionId: 'latest-release' },
    harbour: { type: 'custom', name: 'Harbour', lastVersionId: '1.20.1', gameDir: home.path('.minecraft/games/harbour') },
  }
  await write(home.path('.minecraft/launcher_profiles.json'), JSON.stringify({ profiles }))
  // These versions have just enough content to be recognised by their id. The game could not run
  // from them.
  for (const id of ['1.20.1', '1.12.2'])
    await write(home.path(`.minecraft/versions/${id}/${id}.json`), JSON.stringify({ id, mainClass: 'Main', libraries: [] }))
  // The files are empty, as only their presence matters here. Missing folders are created by
  // `write`.
  for (const name of ['options.txt', 'games/harbour/options.txt', 'libraries/a.jar', 'assets/indexes/5.json']) await write(home.path('.minecraft', name), '')
  // One modpack lies in the launcher's own folder, the other directly in the home folder. Their
  // manifests differ only in the name.
  await write(join(home.games, 'modpacks/sky.mrpack'), await createArchive({ 'modrinth.index.json': manifest }))
  await write(home.path('Deep Caves.mrpack'), await createArchive({ 'modrinth.index.json': { ...manifest, name: 'Deep Caves' }, 'overrides/options.txt': '' }))
}

/** Creates games for the pictures, like those of an experienced player, including some with problems in their mods. */
export async function furnishGames(launcher: Launcher, { versions, catalogue }: Awaited<ReturnType<typeof furnishWorld>>) {
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-current]')
  // Closes the dialog about a new version of the launcher, which then does not open again today.
  await page.locator('.v-dialog .v-card-actions .v-btn').click()
  // Resolves with the folder of the new game, which is used below to place files in it and to
  // refer to it in a group.
  const create = (name: string, rest: object): Promise<string> => launcher.call('InstanceService', 'createInstance', { name, ...rest })
  const island = await create('Island', { runtime: FABRIC, description: 'Where the lanterns are', playtime: 3_600_000 })
  await create('Castle', { runtime: { minecraft: '1.20.1' } })
  await create('Village', { runtime: { minecraft: '1.12.2' } })
  // The game is created while the group is put together, as the group refers to its folder.
  const group = { id: 'old', name: 'Old ones', color: '', instances: [await create('Cave', { runtime: { minecraft: '1.5.2' } })] }
  // Groups are kept in the page's local storage. The page is loaded again afterwards, so that it
  // starts with the new group.
  await page.evaluate((groups) => localStorage.setItem('instanceGroup', groups), JSON.stringify([group]))
  await page.reload()

  // Expects that the project has this version. For an unknown number, it throws instead of
  // returning undefined.
  const getFile = (slug: string, number = '1.0') => catalogue.find(slug).versions.find((version) => version.number === number)!.file
  // Paths are relative to the game Island, which runs Minecraft 1.20.1. The two files of Better
  // Boats share an id and ask for 1.21 or later, so they are duplicates and do not fit the game.
  // Map Atlas depends on `paper`, which no mod here provides. Windmills is disabled by its file
  // ending, and of the two resource packs, the options enable only Bright.
  const files: Record<string, string | Buffer> = {
    'mods/lanterns-1.0.jar': getFile('lanterns').content as Buffer,
    'mods/windmills-1.0.jar.disabled': getFile('windmills').content as Buffer,
    'mods/boats.jar': await createMod('boats', 'Better Boats', '1.0.0', { minecraft: '>=1.21' }),
    'mods/boats (1).jar': await createMod('boats', 'Better Boats', '1.1.0', { minecraft: '>=1.21' }),
    'mods/atlas.jar': await createMod('atlas', 'Map Atlas', '3.2.0', { paper: '*' }),
    'resourcepacks/Bright.zip': await createPack('Bright colours'),
    'resourcepacks/Calm.zip': await createPack('Calm colours'),
    'shaderpacks/Gloom.zip': await createArchive({ 'shaders/final.fsh': '' }),
    'config/lanterns.txt': 'bright',
    'options.txt': 'resourcePacks:["vanilla","file/Bright.zip"]\n',
    'logs/latest.log': '[12:00:00] [main/INFO]: Loading\n[12:00:01] [main/WARN]: Low memory\n[12:00:02] [main/ERROR]: No sound\n',
    'crash-reports/crash-2024-01-01_12.00.00-client.txt': '---- Minecraft Crash Report ----\n\nDescription: No sound\n',
  }
  for (const [name, content] of Object.entries(files)) await write(join(island, name), content)
  // The pattern is resolved by unzip itself, as no shell is involved. The world ends up in
  // `saves/Java`.
  execFileSync('unzip', ['-q', WORLDS, 'Java/*', '-d', join(island, 'saves')])

  const install = (method: string, argument: unknown) => launcher.call('InstallService', method, argument)
  // Installs one version after the other. The dependencies follow only for 1.20.1 and its Fabric
  // version, and 1.5.2 of the game Cave is not installed at all.
  for (const id of ['1.20.1', '1.12.2'])
    await install(
      'installMinecraft',
      versions.find((version) => version.id === id),
    )
  await install('installDependencies', '1.20.1')
  // The result names the version that Fabric adds beside the plain one, so its own dependencies
  // can be installed next.
  const fabric = await install('installFabric', { minecraft: '1.20.1', loader: LOADER_VERSIONS.fabric })
  await install('installDependencies', fabric)
}

/**
 * Creates missing parent folders first, so callers can name nested paths. An existing file is
 * replaced.
 */
async function write(path: string, content: string | Buffer) {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, content)
}
