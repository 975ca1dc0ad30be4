import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isWine } from '../wine/driver.ts'
import { buildGameJar, buildNativesJar } from './game/buildGame.ts'
import { signJar } from './jars.ts'
import { offerLibrary } from './libraries.ts'
import type { World } from './World.ts'

const META = 'https://piston-meta.mojang.com'
const addressOfList = (name: string) => (sha1: string) => `${META}/v1/packages/${sha1}/${name}.json`
const addressOfObject = (name: string) => (sha1: string) => `https://piston-data.mojang.com/v1/objects/${sha1}/${name}`
const addressOfAsset = (sha1: string) => `https://resources.download.minecraft.net/${sha1.slice(0, 2)}/${sha1}`

/** Classifiers of the native libraries for each system. All contain the same library, which this machine's Java can load. */
const NATIVES = { linux: 'natives-linux', osx: 'natives-osx', windows: 'natives-windows' }

/** Main classes with which versions start the game, including those of mod loaders. */
const MAIN_CLASSES = [
  'net.minecraft.client.main.Main',
  'net.minecraft.launchwrapper.Launch',
  'net.fabricmc.loader.impl.launch.knot.KnotClient',
  'org.quiltmc.loader.impl.launch.knot.KnotClient',
]

/** This year's versions of the game with their release dates, the oldest first. Snapshots have a dash or a week in their names. */
export const THIS_YEAR = {
  '26.1-snapshot-2': '2026-01-13',
  '26.1-pre-1': '2026-03-10',
  '26.1': '2026-03-24',
  '26w14a': '2026-04-01',
  '26.1.2': '2026-04-09',
  '26.3': '2026-09-15',
  '26.4-snapshot-1': '2026-10-13',
}
export const NEWEST = '26.3'
export const isSnapshot = (id: string) => /-|w/.test(id)

/**
 * Serves stand-ins for everything that is needed to install the game: one version for each format of version files, and those of
 * this year.
 * @param acts actions of the stand-in game at each start
 * @param isSigned whether the jar of the oldest version is signed, like the real one
 */
export async function serveMinecraft(world: World, acts: string[] = [], isSigned = false) {
  const { game, natives } = await buildJars()
  const orders = acts.flatMap((act) => ['--act', act])
  const library = async (name: string) => ({ name, downloads: { artifact: await offerLibrary(world, name) } })
  const nativeLibrary = async (name: string, classifier: string) => offerLibrary(world, `${name}:${classifier}`, undefined, natives)

  const common = {
    type: 'release',
    downloads: { client: world.offer(addressOfObject('client.jar'), game), server: world.offer(addressOfObject('server.jar'), game) },
  }
  const configuration = world.offer(
    addressOfObject('client-1.12.xml'),
    '<Configuration status="WARN"><PatternLayout pattern="%msg{nolookups}%n"/></Configuration>',
  )
  const logging = {
    client: { argument: '-Dlog4j.configurationFile=${path}', file: { id: 'client-1.12.xml', ...configuration }, type: 'log4j2-xml' },
  }

  const versions = [
    {
      ...common,
      id: '1.20.1',
      releaseTime: '2023-06-12T13:25:51+00:00',
      minimumLauncherVersion: 21,
      mainClass: 'net.minecraft.client.main.Main',
      javaVersion: { component: 'java-runtime-gamma', majorVersion: 17 },
      arguments: { ...MODERN_ARGUMENTS, game: [...MODERN_ARGUMENTS.game, ...orders] },
      logging,
      ...offerAssets(world, '5', { 'minecraft/sounds/step.ogg': 'a step', 'minecraft/lang/de_de.json': '{"menu.quit":"Ende"}' }),
      libraries: [
        await library('org.standin:core:2.0'),
        { ...(await library('org.standin:mac-only:2.0')), rules: [{ action: 'allow', os: { name: 'osx' } }] },
        ...(await withNatives('org.standin:window:2.0')),
      ],
    },
    {
      ...common,
      id: '1.12.2',
      releaseTime: '2017-09-18T08:39:46+00:00',
      minimumLauncherVersion: 18,
      mainClass: 'net.minecraft.client.main.Main',
      javaVersion: { component: 'jre-legacy', majorVersion: 8 },
      minecraftArguments:
        '--username ${auth_player_name} --version ${version_name} --gameDir ${game_directory} --assetsDir ${assets_root} ' +
        '--assetIndex ${assets_index_name} --uuid ${auth_uuid} --accessToken ${auth_access_token} --userType ${user_type} ' +
        ['--versionType ${version_type}', ...orders].join(' '),
      logging,
      // The index has the same file under two names, as the real indexes of that time.
      ...offerAssets(world, '1.12', { 'icons/icon_16x16.png': 'an icon', 'minecraft/icons/icon_16x16.png': 'an icon' }),
      libraries: [await library('org.standin:core:1.1'), await withOldNatives('org.standin:platform:1.1')],
    },
    {
      ...common,
      id: '1.5.2',
      downloads: { client: world.offer(addressOfObject('client.jar'), isSigned ? await signJar(game) : game) },
      releaseTime: '2013-04-25T15:45:00+00:00',
      minimumLauncherVersion: 4,
      mainClass: 'net.minecraft.launchwrapper.Launch',
      javaVersion: { component: 'jre-legacy', majorVersion: 8 },
      minecraftArguments: ['${auth_player_name} ${auth_session} --gameDir ${game_directory} --assetsDir ${game_assets}', ...orders].join(' '),
      ...offerAssets(world, 'pre-1.6', { 'sound/step/grass1.ogg': 'a step on grass' }, { map_to_resources: true }),
      libraries: [await library('org.standin:core:1.0'), await withOldNatives('org.standin:platform:1.0')],
    },
  ]

  /** Entries for native libraries in the current format, with one entry for each system. */
  function withNatives(name: string) {
    return Promise.all(
      Object.entries(NATIVES).map(async ([system, classifier]) => ({
        name: `${name}:${classifier}`,
        downloads: { artifact: await nativeLibrary(name, classifier) },
        rules: [{ action: 'allow', os: { name: system } }],
      })),
    )
  }

  /** Entry for native libraries in the old format: a single entry with a file for each system. */
  async function withOldNatives(name: string) {
    const files = await Promise.all(Object.values(NATIVES).map(async (classifier) => [classifier, await nativeLibrary(name, classifier)] as const))
    return { name, downloads: { classifiers: Object.fromEntries(files) }, natives: NATIVES, extract: { exclude: ['META-INF/'] } }
  }

  const [modern] = versions
  // A version for mod loaders that do not support the older ones.
  versions.push({ ...modern, id: '1.21.1', releaseTime: '2024-08-08T12:24:45+00:00' } as typeof modern)
  for (const [id, day] of Object.entries(THIS_YEAR)) {
    // Under Wine, every Java is this machine's Java 17, whatever its files say.
    const javaVersion = isWine ? { component: 'java-runtime-gamma', majorVersion: 17 } : { component: 'java-runtime-epsilon', majorVersion: 25 }
    versions.push({ ...modern, id, type: isSnapshot(id) ? 'snapshot' : 'release', releaseTime: `${day}T12:24:45+00:00`, javaVersion } as typeof modern)
  }

  const entries = versions.map((version) => {
    const { id, type, releaseTime } = version
    const { url, sha1 } = world.offer(addressOfList(id), JSON.stringify({ ...version, time: releaseTime }))
    return { id, type, url, time: releaseTime, releaseTime, sha1, complianceLevel: 1 }
  })
  const newestFirst = entries.toSorted((one, other) => other.releaseTime.localeCompare(one.releaseTime))
  const list = JSON.stringify({ latest: { release: NEWEST, snapshot: newestFirst[0].id }, versions: newestFirst })
  for (const host of [META, 'https://launchermeta.mojang.com']) {
    world.offer(`${host}/mc/game/version_manifest.json`, list)
    world.offer(`${host}/mc/game/version_manifest_v2.json`, list)
  }
  return {
    /** Entries of the version list: first the versions for each format, then those of this year. */
    versions: entries,
    /** Content of the JSON files to which the entries refer, in the same order. */
    manifests: versions,
    game,
  }
}

/** Serves assets of a game version and their index. Returns the fields with which the version refers to the index. */
function offerAssets(world: World, id: string, files: Record<string, string>, options = {}) {
  const objects = Object.entries(files).map(([name, content]) => {
    const { sha1, size } = world.offer(addressOfAsset, content)
    return [name, { hash: sha1, size }] as const
  })
  const index = { ...options, objects: Object.fromEntries(objects) }
  const totalSize = objects.reduce((sum, [, { size }]) => sum + size, 0)
  return {
    assets: id,
    assetIndex: { id, totalSize, ...world.offer(addressOfList(id), JSON.stringify(index)) },
  }
}

async function buildJars() {
  const folder = await mkdtemp(join(tmpdir(), 'minecraft-'))
  const [game, natives] = [join(folder, 'game.jar'), join(folder, 'natives.jar')]
  try {
    await Promise.all([buildGameJar(game, MAIN_CLASSES), buildNativesJar(natives)])
    return { game: await readFile(game), natives: await readFile(natives) }
  } finally {
    await rm(folder, { recursive: true })
  }
}

/** Arguments of a game version in the current format, with each kind of rule. */
const MODERN_ARGUMENTS = {
  game: [
    ...['--username', '${auth_player_name}', '--version', '${version_name}', '--gameDir', '${game_directory}'],
    ...['--assetsDir', '${assets_root}', '--assetIndex', '${assets_index_name}', '--uuid', '${auth_uuid}'],
    ...['--accessToken', '${auth_access_token}', '--clientId', '${clientid}', '--xuid', '${auth_xuid}'],
    ...['--userType', '${user_type}', '--versionType', '${version_type}'],
    { rules: [{ action: 'allow', features: { is_demo_user: true } }], value: '--demo' },
    {
      rules: [{ action: 'allow', features: { has_custom_resolution: true } }],
      value: ['--width', '${resolution_width}', '--height', '${resolution_height}'],
    },
  ],
  jvm: [
    { rules: [{ action: 'allow', os: { name: 'osx' } }], value: ['-XstartOnFirstThread'] },
    { rules: [{ action: 'allow', os: { arch: 'x86' } }], value: '-Xss1M' },
    '-Djava.library.path=${natives_directory}',
    '-Dminecraft.launcher.brand=${launcher_name}',
    '-Dminecraft.launcher.version=${launcher_version}',
    ...['-cp', '${classpath}'],
  ],
}
