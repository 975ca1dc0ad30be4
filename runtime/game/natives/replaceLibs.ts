import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LibraryEntry } from '#shared/versions/VersionManifest'
import type { ReplaceNatives } from '#shared/state/Settings'
import { resolveLibrary } from '../versions/libraries.ts'
import type { Platform } from '../versions/platform.ts'

/** Replacements for a version's libraries, by name. Null: there is no replacement, and the library stays. */
export type NativesTable = Record<string, LibraryEntry | null>

/** Names of the tables for Linux on processors for which no version of the game has native libraries. */
const LINUX_TABLES: Record<string, string> = { arm64: 'linux-arm64', arm: 'linux-arm32', riscv64: 'linux-riscv64' }

/** Returns the second number of a version such as "1.19.2". Ids of another form are those of newer versions. */
const getMinor = (minecraftVersion: string) => Number(/^1\.(\d+)/.exec(minecraftVersion)?.[1] ?? Infinity)

/** Whether a version has only x64 libraries, on an ARM machine that can also run x64 programs. */
export const lacksArmNatives = (minecraftVersion: string, { name, arch }: Platform) =>
  arch === 'arm64' && (name === 'osx' || name === 'windows') && getMinor(minecraftVersion) < 19

/** Versions before 1.13 need libraries of which no trustworthy ARM builds exist. */
export const hasReplacement = (minecraftVersion: string) => getMinor(minecraftVersion) >= 13

/**
 * Name of the table in natives.json that a version needs on this machine. Undefined if it needs none.
 * @param preference "all" also replaces the libraries of versions that have their own for ARM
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
  // One jar may replace both a library and its natives. Some loaders fail if the class path contains a jar twice.
  version.libraries = libraries.filter((library, index) => libraries.findIndex((other) => isSame(other, library)) === index)
}

const isSame = (a: ResolvedLibrary, b: ResolvedLibrary) => a.path === b.path && a.isNative === b.isNative

/** Returns a library's key in the table of replacements. In old version files, natives have the same name as their library. */
const getKey = ({ name, groupId, artifactId, version, isNative }: ResolvedLibrary) => (isNative ? `${groupId}:${artifactId}:${version}:natives` : name)
