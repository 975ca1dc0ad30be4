/*
 * Finds libraries that could be removed, in two steps. The mods' own metadata narrows the list to
 * enabled mods that nothing depends on, and the markets then tell which of these are libraries.
 * The result keeps the order of `mods`, and a mod without a project at a market that was asked is
 * left out.
 */
import type { ModFile, ModLoaderName } from '../../instance/mods/ModFile.ts'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import { joinFindings } from './joinFindings.ts'

/** CurseForge's ids for categories of libraries. */
const LIBRARIES = [421, 6945]

/** Enabled mods that no other mod depends on. */
export function listUnneeded(mods: ModFile[], allowLoaders: ModLoaderName[]): ModFile[] {
  // Disabled mods are included here, so a library that only a disabled mod needs still counts as
  // needed.
  const needs = mods.flatMap(({ dependencies }) => allowLoaders.flatMap((loader) => dependencies[loader] ?? []))
  const needed = new Set([...needs.filter(({ isUnwanted }) => !isUnwanted).map(({ modId }) => modId), ...mods.flatMap(listCarriedNeeds)])
  // A mod can also be needed under another id: one that provides `b` besides its own id `a` stays
  // off the list if some mod depends on `b`.
  return mods.filter(({ enabled, modId, provideRuntime }) => enabled && ![modId, ...Object.keys(provideRuntime)].some((id) => needed.has(id)))
}

/** Ids that the mods in a file's nested jars need, and that the file itself does not provide. */
function listCarriedNeeds({ fabric = [], forge, neoforge, quilt, provideRuntime }: ModFile): string[] {
  // `fabric` may be a single object or an array, and `flat` makes it an array either way. The
  // first entry is skipped, so of three entries the last two remain.
  const [, ...carriedByFabric] = [fabric].flat()
  const needs = [...carriedByFabric.flatMap(({ depends }) => Object.keys(depends ?? {})), ...[forge, neoforge, quilt].flatMap((mod) => mod?.carriedNeeds ?? [])]
  // If nested jars need `a` and `b` and the file provides `b`, only `a` has to come from another
  // mod.
  return needs.filter((id) => !(id in provideRuntime))
}

/** @param onFound called with all unused libraries found so far, whenever a market has answered */
export async function findUnusedLibraries(
  mods: ModFile[],
  allowLoaders: ModLoaderName[],
  hasCurseforge: boolean,
  onFound?: (found: ModFile[]) => void,
): Promise<ModFile[]> {
  const candidates = listUnneeded(mods, allowLoaders)
  const modrinthIds = candidates.flatMap(({ modrinth }) => modrinth?.projectId ?? [])
  const curseforgeIds = hasCurseforge ? candidates.flatMap(({ modrinth, curseforge }) => (modrinth ? [] : (curseforge?.projectId ?? []))) : []
  // Modrinth's id comes first here as in the requests above. Its ids are strings and CurseForge's
  // are numbers, so they cannot be mistaken for each other.
  const join = (libraries: (string | number)[][]) =>
    candidates.filter(({ modrinth, curseforge }) => libraries.flat().includes(modrinth?.projectId ?? curseforge?.projectId ?? ''))
  return joinFindings<(string | number)[], ModFile[]>([findOnModrinth(modrinthIds), findOnCurseforge(curseforgeIds)], join, onFound)
}

async function findOnModrinth(ids: string[]) {
  const projects = ids.length ? await modrinthClient.getProjects(ids) : []
  return projects.filter(({ categories }) => categories.includes('library')).map(({ id }) => id)
}

async function findOnCurseforge(ids: number[]) {
  const mods = ids.length ? await curseforgeClient.getMods(ids) : []
  return mods.filter(({ categories }) => categories.some(({ id }) => LIBRARIES.includes(id))).map(({ id }) => id)
}
