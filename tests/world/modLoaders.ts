/*
 * Offers fixed JSON answers and library files from which Fabric and Quilt can be listed and
 * installed for each supported game version. Both loaders take the same path and differ in
 * addresses, Maven group, main class and list of games. The game list comes first; then, game by
 * game, the libraries are offered before the profile, because their checksums and sizes go into
 * it.
 */
import { offerLibrary } from './libraries.ts'
import { isSnapshot, THIS_YEAR } from './minecraft.ts'
import type { World } from './World.ts'

/** Versions of the mod loaders in the test internet, which are the same for every game version. */
export const LOADER_VERSIONS = { fabric: '0.15.11', quilt: '0.26.0' }

/** Game versions that Fabric supports in the test internet, the newest first. Quilt supports only the releases. */
const GAMES = [...Object.keys(THIS_YEAR).reverse(), '1.21.1', '1.20.1']

/** Serves stand-ins for the APIs and Maven repositories of Fabric and Quilt. */
export async function serveModLoaders(world: World) {
  await serveLoader(world, GAMES, {
    name: 'fabric-loader',
    version: LOADER_VERSIONS.fabric,
    meta: 'https://meta.fabricmc.net/v2',
    repository: 'https://maven.fabricmc.net/',
    group: 'net.fabricmc',
    mainClass: 'net.fabricmc.loader.impl.launch.knot.KnotClient',
  })
  await serveLoader(
    world,
    GAMES.filter((game) => !isSnapshot(game)),
    {
      name: 'quilt-loader',
      version: LOADER_VERSIONS.quilt,
      meta: 'https://meta.quiltmc.org/v3',
      repository: 'https://maven.quiltmc.org/repository/release/',
      group: 'org.quiltmc',
      mainClass: 'org.quiltmc.loader.impl.launch.knot.KnotClient',
    },
  )
}

interface Loader {
  name: string
  version: string
  meta: string
  repository: string
  group: string
  mainClass: string
}

async function serveLoader(world: World, games: string[], loader: Loader) {
  const { meta } = loader
  // `stable` follows from the name alone: 26.1-pre-1 has a dash and gets false, 26.3 gets true.
  world.offer(`${meta}/versions/game`, JSON.stringify(games.map((version) => ({ version, stable: !isSnapshot(version) }))))
  for (const game of games) await serveLoaderFor(world, game, loader)
}

async function serveLoaderFor(world: World, gameVersion: string, { name, version, meta, repository, group, mainClass }: Loader) {
  // `url` is the root of the repository, not the address of the file, so a reader has to derive
  // the path from the coordinate in `name`.
  const library = async (coordinate: string) => {
    const { sha1, size } = await offerLibrary(world, coordinate, repository)
    return { name: coordinate, url: repository, sha1, size }
  }
  const loader = await library(`${group}:${name}:${version}`)
  // This year's game versions are not obfuscated, so they need no mappings.
  const intermediary = await library(`net.fabricmc:intermediary:${gameVersion in THIS_YEAR ? '0.0.0' : gameVersion}`)
  // Holds just what the loader adds, since `inheritsFrom` refers to the game version for the rest.
  // For Fabric on 1.20.1 the id becomes fabric-loader-0.15.11-1.20.1.
  const profile = {
    id: `${name}-${version}-${gameVersion}`,
    inheritsFrom: gameVersion,
    releaseTime: '2024-04-08T12:00:00+0000',
    time: '2024-04-08T12:00:00+0000',
    type: 'release',
    mainClass,
    arguments: { game: [], jvm: ['-DFabricMcEmu= net.minecraft.client.main.Main '] },
    libraries: [loader, intermediary],
  }
  // The third part of the coordinate is the version of the mappings: 1.20.1 for that game, but
  // 0.0.0 for 26.3.
  const entry = {
    loader: { separator: '.', build: 11, maven: loader.name, version, stable: true },
    intermediary: { maven: intermediary.name, version: intermediary.name.split(':')[2], stable: true },
    launcherMeta: { version: 1, libraries: { client: [], common: [], server: [] }, mainClass: { client: mainClass } },
  }
  const versions = `${meta}/versions/loader`
  // The loader part does not depend on the game, so each call for the same loader offers an equal
  // list here.
  world.offer(versions, JSON.stringify([entry.loader]))
  world.offer(`${versions}/${gameVersion}`, JSON.stringify([entry]))
  world.offer(`${versions}/${gameVersion}/${version}/profile/json`, JSON.stringify(profile))
  world.offer(`${versions}/${gameVersion}/${version}/server/json`, JSON.stringify(profile))
}
