import type { ModFile, ModLoaderName } from '../../instance/mods/ModFile.ts'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'

/** How CurseForge files what is of use to other mods alone. */
const LIBRARIES = [421, 6945]

/** Finds the mods that only serve others, and serve none that is installed. What is switched off does no harm. */
export async function findUnusedLibraries(mods: ModFile[], allowLoaders: ModLoaderName[], hasCurseforge: boolean): Promise<ModFile[]> {
  const needs = mods.flatMap(({ dependencies }) => allowLoaders.flatMap((loader) => dependencies[loader] ?? []))
  const needed = new Set(needs.filter(({ isUnwanted }) => !isUnwanted).map(({ modId }) => modId))
  const candidates = mods.filter(({ enabled, modId, provideRuntime }) => enabled && ![modId, ...Object.keys(provideRuntime)].some((id) => needed.has(id)))

  const modrinthIds = candidates.flatMap(({ modrinth }) => modrinth?.projectId ?? [])
  const curseforgeIds = hasCurseforge ? candidates.flatMap(({ modrinth, curseforge }) => (modrinth ? [] : (curseforge?.projectId ?? []))) : []
  const [projects, curseforgeMods] = await Promise.all([
    modrinthIds.length ? modrinthClient.getProjects(modrinthIds) : [],
    curseforgeIds.length ? curseforgeClient.getMods(curseforgeIds) : [],
  ])
  const libraries = new Set<string | number | undefined>([
    ...projects.filter(({ categories }) => categories.includes('library')).map(({ id }) => id),
    ...curseforgeMods.filter(({ categories }) => categories.some(({ id }) => LIBRARIES.includes(id))).map(({ id }) => id),
  ])
  return candidates.filter(({ modrinth, curseforge }) => libraries.has(modrinth?.projectId ?? curseforge?.projectId))
}
