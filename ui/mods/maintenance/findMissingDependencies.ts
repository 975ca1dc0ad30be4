import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import { getModFit } from '../../market/GameFit.ts'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { createMissingSearch, type Missing, withoutCopies } from './createMissingSearch.ts'

interface Options {
  hasCurseforge: boolean
  cache: FetchCacheConfig
}

/** Finds what the mods need and nobody has installed. What one market or library fails to tell does not hide the rest. */
export async function findMissingDependencies(mods: ModFile[], runtime: RuntimeVersions, { hasCurseforge, cache }: Options): Promise<Missing> {
  const search = createMissingSearch(mods, getModFit(runtime), cache)

  async function findOnModrinth(known: ModFile[]) {
    const versions = known.length ? await modrinthClient.getProjectVersionsByHash(known.map(({ hash }) => hash), 'sha1') : {}
    return Promise.all(known.flatMap((mod) => (versions[mod.hash] ? search.modrinth(mod, versions[mod.hash]) : [])))
  }
  async function findOnCurseforge(known: ModFile[]) {
    const byFile = new Map(known.map((mod) => [mod.curseforge!.fileId, mod]))
    const files = known.length ? await curseforgeClient.getFiles([...byFile.keys()]) : []
    return Promise.all(files.map((file) => search.curseforge(byFile.get(file.id)!, file)))
  }

  const searches = [
    findOnModrinth(mods.filter(({ modrinth }) => modrinth)),
    findOnCurseforge(mods.filter(({ modrinth, curseforge }) => hasCurseforge && curseforge && !modrinth)),
  ]
  const found = (await Promise.all(searches.map((each) => each.catch((error): Missing[] => [{ missing: [], failures: [error] }])))).flat()
  return { missing: withoutCopies(found.flatMap(({ missing }) => missing)), failures: found.flatMap(({ failures }) => failures) }
}
