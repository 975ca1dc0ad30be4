/*
 * Turns the library entries of a version file into libraries with Maven coordinates, a path and a
 * download record. `resolveLibraries` passes each entry to `resolveLibrary`, which drops what the
 * platform does not need and tells apart native libraries, entries with download records and
 * entries with only a name. Each of these goes through `LibraryInfo.resolve` for the path and
 * `completeArtifact` for the missing download fields.
 */
import type { ArtifactRecord, LibraryCoordinate, ResolvedLibrary } from '#shared/versions/ResolvedVersion'
import type { LibraryEntry } from '#shared/versions/VersionManifest'
import { FORGE_MAVEN, GAME_LIBRARIES } from '../../network/services.ts'
import { getPlatform, type Platform } from './platform.ts'
import { checkAllowed } from './rules.ts'

/** Converts Maven coordinates (group:artifact:version[:classifier][@extension]) to paths, and back. */
export const LibraryInfo = {
  // For example, `a.b:c:1.0:x@zip` gets the path `a/b/c/1.0/c-1.0-x.zip`. Without `@` the type is
  // `jar`.
  resolve(library: string | { name: string }): LibraryCoordinate {
    const name = typeof library === 'string' ? library : library.name
    const [body, type = 'jar'] = name.split('@')
    const [groupId, artifactId, version, classifier = ''] = body.split(':')
    if (!groupId || !artifactId || !version) throw new TypeError(`"${name}" does not name a group, an artifact and a version`)
    const file = `${artifactId}-${version}${classifier && `-${classifier}`}.${type}`
    return {
      groupId,
      artifactId,
      version,
      classifier,
      type,
      isSnapshot: version.endsWith('-SNAPSHOT'),
      name,
      path: `${groupId.replaceAll('.', '/')}/${artifactId}/${version}/${file}`,
    }
  },

  // Reads the path from its end, as the group may have any number of folders:
  // `a/b/c/1.0/c-1.0-x.zip` gives `c`, `1.0` and the file, and leaves `a.b`.
  resolveFromPath(path: string): LibraryCoordinate {
    const segments = path.split('/')
    const [artifactId, version, file] = segments.splice(-3)
    const groupId = segments.join('.')
    const dot = file.lastIndexOf('.')
    const type = dot < 0 ? '' : file.slice(dot + 1)
    const isSnapshot = file.startsWith(version)
    const prefix = isSnapshot ? version : `${artifactId}-${version}`
    // What remains between prefix and extension is the classifier: `c-1.0-x.zip` without `c-1.0`
    // and `.zip` is `-x`, so `x`.
    const classifier = file.slice(prefix.length, dot < 0 ? undefined : dot).replace(/^-/, '')
    const name = [groupId, artifactId, version, classifier].filter(Boolean).join(':') + (type === 'jar' ? '' : `@${type}`)
    return { groupId, artifactId, version, classifier, type, isSnapshot, name, path }
  },
}

/** Converts a library from a version file. Undefined if the platform does not need it. */
export function resolveLibrary(entry: LibraryEntry, platform: Platform = getPlatform()): ResolvedLibrary | undefined {
  if (!checkAllowed(entry.rules, platform)) return undefined

  // Must come before the check for `artifact` below, as a native library is looked up among the
  // classifiers and may have no artifact.
  if (entry.natives) {
    const template = entry.natives[platform.name]
    if (!template) return undefined
    // On `x64` and `arm64`, `${arch}` becomes `64`, otherwise `32`.
    const classifier = template.replace('${arch}', platform.arch.includes('64') ? '64' : '32')
    const info = LibraryInfo.resolve(`${entry.name}:${classifier}`)
    const download = completeArtifact(info, GAME_LIBRARIES, entry.downloads?.classifiers?.[classifier])
    return { ...info, download, isNative: true, extractExclude: entry.extract?.exclude }
  }

  const info = LibraryInfo.resolve(entry)
  if (entry.downloads) {
    const { artifact } = entry.downloads
    // One such entry makes `resolveLibraries` fail as a whole.
    if (!artifact) throw new Error(`Corrupted library: ${JSON.stringify(entry)}`)
    const repository = info.groupId === 'net.minecraftforge' ? FORGE_MAVEN : GAME_LIBRARIES
    return { ...info, download: completeArtifact(info, repository, artifact), isNative: false }
  }

  // Mod loaders list libraries only by name and repository. The path follows from the name.
  const { checksums, serverreq, clientreq, sha1 = checksums?.[0], size } = entry
  // The entry's own `sha1` goes before the first of its `checksums`.
  const download = completeArtifact(info, entry.url || GAME_LIBRARIES, { sha1, size })
  return { ...info, download, isNative: false, checksums, serverreq, clientreq }
}

export function resolveLibraries(entries: LibraryEntry[], platform: Platform = getPlatform()): ResolvedLibrary[] {
  return entries.map((entry) => resolveLibrary(entry, platform)).filter((library) => library !== undefined)
}

/** Old repository of Forge. Its libraries have moved. Many have no digest, so a download over HTTP would be unsafe. */
const OLD_FORGE_MAVEN = /^https?:\/\/files\.minecraftforge\.net\/maven\//

/**
 * Known values win over derived ones. The path is appended directly, so `repository` must end with
 * a slash.
 */
function completeArtifact(info: LibraryCoordinate, repository: string, known: Partial<ArtifactRecord> = {}): ArtifactRecord {
  const path = known.path || info.path
  const url = (known.url || repository + path).replace(OLD_FORGE_MAVEN, FORGE_MAVEN)
  // An empty digest and the size -1 mean unknown.
  return { path, sha1: known.sha1 ?? '', size: known.size ?? -1, url }
}
