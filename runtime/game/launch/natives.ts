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

interface NativeFile {
  file: string
  /** Name of the library that contained the native file. */
  name: string
  sha1?: string
}

/** Content of the file ".json" in the natives folder. It saves unpacking an unchanged version again. */
interface NativesCache {
  entries: NativeFile[]
  /** Names of all unpacked libraries. Some contain no files for this platform. */
  libraries: string[]
}

const locks = new MutexManager()

/** Unpacks only native files that are missing or changed. */
export async function checkNatives(
  folder: MinecraftFolder,
  version: ResolvedVersion,
  { nativeRoot, platform = getPlatform() }: Pick<LaunchOption, 'nativeRoot' | 'platform'>,
): Promise<void> {
  const root = nativeRoot || folder.getNativesRoot(version.id)
  const libraries = version.libraries.filter((library) => library.isNative || library.classifier.startsWith('natives'))
  // Two launches of the same version unpack native files into the same folder.
  await locks.of(root).runExclusive(() => unpackMissing(root, libraries, (library) => unpack(library, folder, version, root, platform)))
}

async function unpackMissing(root: string, libraries: ResolvedLibrary[], unpackOne: (library: ResolvedLibrary) => Promise<string[]>) {
  await makeFolder(root)
  const kept = await readIntactCache(root, new Set(libraries.map(({ name }) => name)))
  const wanted = libraries.filter(({ name }) => !kept.libraries.includes(name))
  if (!wanted.length) return

  const results = await Promise.allSettled(wanted.map(unpackOne))
  const unpacked = results.flatMap((result, i) => (result.status === 'fulfilled' ? [{ name: wanted[i].name, files: result.value }] : []))

  // Several libraries may contain a file of the same name. The digest of the file on disk is stored for all of them.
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

/** Returns the valid part of the cache: libraries whose files all exist and are unchanged. */
async function readIntactCache(root: string, wanted: Set<string>): Promise<NativesCache> {
  const nothing: NativesCache = { entries: [], libraries: [] }
  const cache: Partial<NativesCache> | undefined = await tryReadJson(join(root, '.json'))
  if (!Array.isArray(cache?.libraries) || !Array.isArray(cache.entries)) return nothing
  // A library that is not needed any more may have overwritten files of another one.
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

/**
 * Unpacks the native files of a library.
 * @returns the names of the unpacked files
 */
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
        // Replace the file as a whole: a running game may have it open, and a crash must not leave half of it.
        await replaceBy(resolveInside(root, file), async (beside) => pipeline(await openEntryReadStream(zip, entry), createWriteStream(beside)))
        return file
      }),
    )
  } finally {
    zip.close()
  }
}

/**
 * Whether to unpack an entry of a library. Files are at the top of the archive, or in a folder for each system and architecture.
 */
function isWanted(name: string, platform: Platform, excluded: string[] = []): boolean {
  if (excluded.some((beginning) => name.startsWith(beginning)) || /META-INF\/|\.sha1$|\.git$|\/$/.test(name)) return false
  const [system, arch] = name.split('/')
  return arch === undefined || (system === platform.name && (arch === 'x86' ? 'ia32' : arch) === platform.arch)
}
