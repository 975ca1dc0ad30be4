import { getPackVersionRange, isMadeFor, type PackFormat } from '#shared/resources/packFormats'
import { isVersionInRange } from '#shared/versions/versionRange'
import { parseJson } from '../../../files/parseJson.ts'
import { openFileSystem } from '../../../formats/fileSystem/openFileSystem.ts'

/**
 * Returns a function that checks whether a resource pack is made for this version of the game.
 * @param jar path of the game's jar. Since 1.14, it contains the supported pack format
 */
export async function createPackCheck(jar: string, minecraft: string): Promise<(pack: string) => Promise<boolean>> {
  const format = await readGameFormat(jar).catch(() => undefined)
  return async (path) => {
    const { pack } = await readJson(path, 'pack.mcmeta')
    return format ? isMadeFor(pack, format) : isVersionInRange(getPackVersionRange(pack), minecraft)
  }
}

async function readGameFormat(jar: string): Promise<PackFormat> {
  const { pack_version: version } = await readJson(jar, 'version.json')
  const major = typeof version === 'number' ? version : (version.resource_major ?? version.resource)
  if (typeof major !== 'number') throw new TypeError(`${jar} names no format of resource packs`)
  return [major, version.resource_minor ?? 0]
}

async function readJson(archive: string, name: string): Promise<any> {
  const files = await openFileSystem(archive)
  try {
    return parseJson(await files.readFile(name, 'utf-8'))
  } finally {
    files.close()
  }
}
