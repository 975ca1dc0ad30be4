import pLimit from 'p-limit'
import { validateSha1 } from '../../files/checksum.ts'
import { getGameJar } from '../versions/getGameJar.ts'
import type { Precheck } from './LaunchOption.ts'
import { linkAssets } from './linkAssets.ts'
import { checkNatives } from './natives.ts'

/** Checks the jar of the game itself, which all mod loaders need. */
const checkVersion: Precheck = async (folder, version) => {
  const jar = getGameJar(folder, version)
  const sha1 = version.downloads.client?.sha1
  if (!sha1 || (await validateSha1(jar, sha1))) return
  const message = `Corrupted Version jar ${jar}. Either the file not reachable or the file sha1 not matched!`
  throw Object.assign(new Error(message), { error: 'CorruptedVersionJar', version: version.minecraftVersion })
}

const checkLibraries: Precheck = async (folder, version) => {
  const limit = pLimit(16)
  const areWhole = await Promise.all(version.libraries.map(({ download }) => limit(() => validateSha1(folder.getLibraryByPath(download.path), download.sha1))))
  const libraries = version.libraries.filter((_, i) => !areWhole[i])
  if (!libraries.length) return
  const message = `Missing ${libraries.length} libraries! Either the file not reachable or the file sha1 not matched!`
  throw Object.assign(new Error(message), { error: 'MissingLibraries', libraries, version })
}

const DEFAULT_PRECHECKS: readonly Precheck[] = Object.freeze([checkVersion, checkLibraries, checkNatives, linkAssets])

/** Checks before the game starts. They unpack native files and link old assets, but repair nothing. */
export const LaunchPrecheck = {
  checkVersion,
  checkLibraries,
  checkNatives,
  linkAssets,
  DEFAULT_PRECHECKS,
  Default: DEFAULT_PRECHECKS,
}
