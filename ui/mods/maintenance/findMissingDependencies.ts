/*
 * Finds missing libraries in two steps: a market first identifies the published version of each
 * installed file, and the shared search then follows the dependencies of that version. Each mod is
 * looked up at one market at most, and Modrinth takes precedence. Both markets are asked in
 * parallel, and their results are merged at the end.
 */
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import { getModFit } from '../../market/GameFit.ts'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { createMissingSearch, type Missing, withoutCopies } from './createMissingSearch.ts'
import { joinFindings } from './joinFindings.ts'

interface Options {
  hasCurseforge: boolean
  cache: FetchCacheConfig
  /** Called with all missing libraries found so far, whenever a market has answered. */
  onFound?(found: Missing): void
}

/** Finds libraries that the mods need and the instance lacks. An error of one market or library does not hide the other results. */
export async function findMissingDependencies(mods: ModFile[], runtime: RuntimeVersions, { hasCurseforge, cache, onFound }: Options): Promise<Missing> {
  // Both markets and all mods share one search, so its cached answers are reused when several mods
  // lack the same library.
  const search = createMissingSearch(mods, getModFit(runtime), cache)

  async function findOnModrinth(known: ModFile[]) {
    const versions = known.length
      ? await modrinthClient.getProjectVersionsByHash(
          known.map(({ hash }) => hash),
          'sha1',
        )
      : {}
    // Versions are keyed by the hash of the file. A file that Modrinth does not know is skipped
    // without a failure.
    return Promise.all(known.flatMap((mod) => (versions[mod.hash] ? search.modrinth(mod, versions[mod.hash]) : [])))
  }
  async function findOnCurseforge(known: ModFile[]) {
    // The answer contains files instead of mods, so this map leads from a file's id back to its
    // mod.
    const byFile = new Map(known.map((mod) => [mod.curseforge!.fileId, mod]))
    const files = known.length ? await curseforgeClient.getFiles([...byFile.keys()]) : []
    return Promise.all(files.map((file) => search.curseforge(byFile.get(file.id)!, file)))
  }

  const searches = [
    findOnModrinth(mods.filter(({ modrinth }) => modrinth)),
    findOnCurseforge(mods.filter(({ modrinth, curseforge }) => hasCurseforge && curseforge && !modrinth)),
  ]
  // Copies are removed across both markets together, as each may have found the same library.
  const join = (parts: Missing[][]) => ({
    missing: withoutCopies(parts.flat().flatMap(({ missing }) => missing)),
    failures: parts.flat().flatMap(({ failures }) => failures),
  })
  // Each search gets its own `catch`, which turns a rejection into a failure entry beside the
  // other market's results.
  return joinFindings(
    searches.map((each) => each.catch((error): Missing[] => [{ missing: [], failures: [error] }])),
    join,
    onFound,
  )
}
