/*
 * Reads a TOML file from `META-INF` and returns an entry for each mod table in it. The manifest
 * has to be filled beforehand, since a version can refer to it. Some values that a mod lacks are
 * taken from the root of the file. A missing file gives an empty list, but invalid TOML throws.
 */
import { parse } from 'smol-toml'
import type { ForgeModDependency, ModsTomlEntry } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { readText } from '../readInside.ts'

/** Text in `mods.toml` in place of the mod's version, which is in the jar's manifest. */
const JAR_VERSION = '${file.jarVersion}'

type Table = Record<string, any>

/**
 * Arrays and dates are objects as well, but have no named entries to read.
 */
const isTable = (value: unknown): value is Table => typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date)

/** Reads `mods.toml`, the list of mods in newer jars. */
export async function readForgeModToml(files: FileSystem, manifest: Record<string, string> = {}, fileName = 'mods.toml'): Promise<ModsTomlEntry[]> {
  const path = `META-INF/${fileName}`
  if (await files.missingFile(path)) return []
  const root: Record<string, any> = parse(await readText(files, path))
  const mods = Array.isArray(root.mods) ? root.mods.filter(isTable) : []
  return mods.map((mod) => ({
    modid: mod.modId ?? '',
    authors: mod.authors ?? root.authors ?? '',
    version: mod.version === JAR_VERSION ? (manifest['Implementation-Version'] ?? mod.version) : mod.version,
    displayName: mod.displayName ?? '',
    description: mod.description ?? '',
    displayURL: mod.displayURL ?? root.displayURL ?? '',
    updateJSONURL: mod.updateJSONURL ?? root.updateJSONURL ?? '',
    provides: mod.provides ?? [],
    dependencies: getDependencies(root.dependencies, mod.modId, mods.length === 1),
    logoFile: mod.logoFile ?? root.logoFile ?? '',
    credits: mod.credits ?? '',
    loaderVersion: root.loaderVersion ?? '',
    modLoader: root.modLoader ?? '',
    issueTrackerURL: root.issueTrackerURL ?? '',
  }))
}

/**
 * Picks the dependencies of one mod. A table is looked up by the mod's id, and only among its own
 * keys, so that an id such as `constructor` finds nothing inherited. A plain list names no mod and
 * is used only if the file has a single one.
 */
function getDependencies(dependencies: unknown, modId: string, isOnlyMod: boolean): ForgeModDependency[] {
  // Some authors omit the id in `[[dependencies.id]]`.
  const own = isTable(dependencies) ? Object.hasOwn(dependencies, modId) && dependencies[modId] : isOnlyMod && dependencies
  // A single table becomes a list of one, and `false` or undefined an empty list.
  return [own].flat().filter(isTable) as ForgeModDependency[]
}
