import { createWriteStream } from 'node:fs'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { joinErrors } from '../../core/errors/joinErrors.ts'
import { MutexManager } from '../../core/services/MutexManager.ts'
import { checksum, validateSha1 } from '../../files/checksum.ts'
import { replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { open, openEntryReadStream, walkEntriesGenerator, type Entry } from '../../files/zip.ts'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { getPlatform, type Platform } from '../versions/platform.ts'
import type { LaunchOption } from './LaunchOption.ts'

/** One unpacked file. */
interface NativeFile {
  file: string
  /** The library that it came from. */
  name: string
  sha1?: string
}

/** What the file ".json" in the natives folder remembers, so that an unchanged version is not unpacked again. */
interface NativesCache {
  entries: NativeFile[]
  /** The libraries that were unpacked. Some hold nothing for the platform. */
  libraries: string[]
}

const locks = new MutexManager()

/** Unpacks the native files of a version into its natives folder, as far as they are not there already. */
export async function checkNatives(
  folder: MinecraftFolder,
  version: ResolvedVersion,
  { nativeRoot, platform = getPlatform() }: Pick<LaunchOption, 'nativeRoot' | 'platform'>,
): Promise<void> {
  const root = nativeRoot || folder.getNativesRoot(version.id)
  const libraries = version.libraries.filter((library) => library.isNative || library.classifier.startsWith('natives'))
  // Two launches of one version share the folder.
  await locks.of(root).runExclusive(() => unpackMissing(root, libraries, (library) => unpack(library, folder, version, root, platform)))
}

async function unpackMissing(root: string, libraries: ResolvedLibrary[], unpackOne: (library: ResolvedLibrary) => Promise<string[]>) {
  await makeFolder(root)
  const kept = await readIntactCache(root, new Set(libraries.map(({ name }) => name)))
  const wanted = libraries.filter(({ name }) => !kept.libraries.includes(name))
  if (!wanted.length) return

  const results = await Promise.allSettled(wanted.map(unpackOne))
  const unpacked = results.flatMap((result, i) => (result.status === 'fulfilled' ? [{ name: wanted[i].name, files: result.value }] : []))

  // Libraries may hold files of the same name. The digest of what is there now counts for all of them.
  const digests = new Map<string, string | undefined>()
  for (const file of new Set(unpacked.flatMap(({ files }) => files))) digests.set(file, await checksum(join(root, file), 'sha1'))
  const cache: NativesCache = {
    entries: [...kept.entries, ...unpacked.flatMap(({ name, files }) => files.map((file): NativeFile => ({ file, name })))].map(({ file, name, sha1 }) => ({
      file,
      name,
      sha1: digests.get(file) ?? sha1,
    })),
    libraries: [...kept.libraries, ...unpacked.map(({ name }) => name)].sort(),
  }
  await replaceFile(join(root, '.json'), JSON.stringify(cache))

  const failures = results.filter((result) => result.status === 'rejected').map(({ reason }) => reason)
  if (failures.length) throw joinErrors(failures, () => 'Some natives failed to extract')
}

/** The part of the cache that still holds: the libraries whose files are all there, unchanged. */
async function readIntactCache(root: string, wanted: Set<string>): Promise<NativesCache> {
  const nothing: NativesCache = { entries: [], libraries: [] }
  const cache: Partial<NativesCache> | undefined = await tryReadJson(join(root, '.json'))
  if (!Array.isArray(cache?.libraries) || !Array.isArray(cache.entries)) return nothing
  // A library that is no longer wanted may have left its files in place of another one's.
  if (!cache.libraries.every((name) => wanted.has(name))) return nothing

  const damaged = new Set<string>()
  await Promise.all(
    cache.entries.map(async ({ file, name, sha1 }) => {
      if (typeof file !== 'string' || !(await validateSha1(join(root, file), sha1, true))) damaged.add(name)
    }),
  )
  return {
    entries: cache.entries.filter(({ name }) => !damaged.has(name)),
    libraries: cache.libraries.filter((name) => !damaged.has(name)),
  }
}

/** @returns the names of the unpacked files */
async function unpack(library: ResolvedLibrary, folder: MinecraftFolder, version: ResolvedVersion, root: string, platform: Platform) {
  if (!library.download.path) {
    throw Object.assign(new TypeError(`Library ${library.name}(${version.id}) has no download path!`), { library })
  }
  const zip = await open(folder.getLibraryByPath(library.download.path))
  try {
    const entries: Entry[] = []
    for await (const entry of walkEntriesGenerator(zip)) {
      if (isWanted(entry.fileName, platform, library.extractExclude)) entries.push(entry)
    }
    return await Promise.all(
      entries.map(async (entry) => {
        const file = basename(entry.fileName)
        // A running game may have the old file open, and a crash must not leave half of the new one.
        await replaceBy(resolveInside(root, file), async (beside) => pipeline(await openEntryReadStream(zip, entry), createWriteStream(beside)))
        return file
      }),
    )
  } finally {
    zip.close()
  }
}

/** Files lie at the top of the archive, or below a folder for each system and architecture. */
function isWanted(name: string, platform: Platform, excluded: string[] = []): boolean {
  if (excluded.some((beginning) => name.startsWith(beginning)) || /META-INF\/|\.sha1$|\.git$|\/$/.test(name)) return false
  const [system, arch] = name.split('/')
  return arch === undefined || (system === platform.name && (arch === 'x86' ? 'ia32' : arch) === platform.arch)
}
