import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LibraryEntry } from '#shared/versions/VersionManifest'
import type { ReplaceNatives } from '#shared/state/Settings'
import { resolveLibrary } from '../versions/libraries.ts'
import type { Platform } from '../versions/platform.ts'

/** What takes the place of a version's libraries, by their names. Nothing does for some, which are known all the same. */
export type NativesTable = Record<string, LibraryEntry | null>

/** For Linux of other processors than the usual ones, no version of the game brings fitting libraries. */
const LINUX_TABLES: Record<string, string> = { arm64: 'linux-arm64', arm: 'linux-arm32', riscv64: 'linux-riscv64' }

/** The second number of a version; ids without one are those of newer versions. */
const getMinor = (minecraftVersion: string) => Number(/^1\.(\d+)/.exec(minecraftVersion)?.[1] ?? Infinity)

/** Whether a version brings libraries for the usual processors alone, on an ARM machine that runs programs for these, too. */
export const lacksArmNatives = (minecraftVersion: string, { name, arch }: Platform) =>
  arch === 'arm64' && (name === 'osx' || name === 'windows') && getMinor(minecraftVersion) < 19

/** Of what the versions before 1.13 need, there are no builds for ARM whose origin is certain. */
export const hasReplacement = (minecraftVersion: string) => getMinor(minecraftVersion) >= 13

/**
 * The table in natives.json that a version needs on this machine, if it needs any.
 * @param preference "all" to replace the libraries of versions that bring their own for ARM, too
 */
export function chooseNativesTable(minecraftVersion: string, { name, arch }: Platform, preference: ReplaceNatives): string | undefined {
  if (name === 'linux') return LINUX_TABLES[arch]
  const isLegacy = getMinor(minecraftVersion) < 19 || preference === 'all'
  return isLegacy && arch === 'arm64' && name !== 'unknown' ? `${name}-arm64` : undefined
}

export function replaceLibs(version: Pick<ResolvedVersion, 'libraries'>, table: NativesTable, platform: Platform) {
  const libraries = version.libraries.map((library) => {
    const entry = table[getKey(library)]
    return (entry && resolveLibrary(entry, platform)) ?? library
  })
  // One jar may take the place of a library and of its natives. Some loaders refuse a class path that names it twice.
  version.libraries = libraries.filter((library, index) => libraries.findIndex((other) => isSame(other, library)) === index)
}

const isSame = (a: ResolvedLibrary, b: ResolvedLibrary) => a.path === b.path && a.isNative === b.isNative

/** Natives of the old form belong to a library of the same name, with a classifier for each system. */
const getKey = ({ name, groupId, artifactId, version, isNative }: ResolvedLibrary) => (isNative ? `${groupId}:${artifactId}:${version}:natives` : name)
