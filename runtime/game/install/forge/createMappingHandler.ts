/*
 * Builds a handler that recognizes the processor for downloading mappings and does its work within
 * the launcher. It reads the processor's arguments, looks up address and digest in the version
 * file of the game, and tries the possible addresses until one delivers the right content. If the
 * names are wanted in another format, a Java process converts the downloaded file afterwards. The
 * handler returns true if the output is in place, and false to leave the work to the processor.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Settings } from '#shared/state/Settings'
import type { DownloadRecord } from '#shared/versions/ResolvedVersion'
import { validateSha1 } from '../../../files/checksum.ts'
import { parseJson } from '../../../files/parseJson.ts'
import { removeFolder } from '../../../files/removeFolder.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { resolveInside } from '../../../files/resolveInside.ts'
import { getMappingUrls } from '../../../network/download/mirrors.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { runJava } from '../runJava.ts'
import { MAIN_CLASS } from './java/mainClass.ts'
import type { ResolvedProcessor } from './processors.ts'

type MappingSettings = Pick<Settings, 'apiSets' | 'apiSetsPreference'>

/** Downloads the game's mappings in place of the installer's processor, which supports neither mirrors nor all proxies. */
export function createMappingHandler(
  folder: MinecraftFolder,
  settings: MappingSettings,
  inside: boolean,
  { fetch: send, warn }: Pick<InstallerOptions, 'fetch' | 'warn'>,
): NonNullable<InstallerOptions['handler']> {
  return async (processor, java, signal) => {
    const { args, outputs } = processor
    // Gives the word behind an option. For a missing option, `indexOf` gives -1, the sum is 0, and
    // the index falls back to `args.length`, where there is nothing. Without this fallback, the
    // first argument would pass for the value.
    const read = (option: string) => args[args.indexOf(option) + 1 || args.length]
    const [version, side, output] = ['--version', '--side', '--output'].map(read)
    if (read('--task') !== 'DOWNLOAD_MOJMAPS' || !version || !side || !output) return false

    // The output path comes from the installer's profile, so it is resolved against the game
    // folder before anything is written to it.
    const target = resolveInside(folder.root, output)
    const isSanitized = args.includes('--sanitize')
    // Only the published digest of the output tells which format the processor would write.
    if (isSanitized && !outputs[output]) return false
    // The download gets a name of its own, as the output is still to be made from it:
    // `client.tsrg` becomes `client.original.tsrg`, and `client` becomes `client.original`.
    const source = isSanitized ? target.replace(/(\.tsrg)?$/, '.original$1') : target
    const { downloads } = parseJson(await readFile(folder.getVersionJson(version), 'utf8'))
    const mappings: DownloadRecord | undefined = downloads?.[`${side}_mappings`]
    if (!mappings) return false

    const urls = getMappingUrls(settings, inside, mappings.url)
    // A source from an earlier run that still has the right digest is used again without a
    // request.
    const isThere = (await validateSha1(source, mappings.sha1, true)) || (await fetchText(urls, mappings.sha1, source, signal))
    if (!isThere || !isSanitized) return isThere
    return formatMinecraftSrg(processor, source, target, java, folder, signal).then(
      () => true,
      (error) => {
        warn?.(`Fail to bring ${source} into the form that is asked for`, error)
        return false
      },
    )
  }

  // Tries the addresses in order and returns whether one had the content with this digest. The
  // target is written only after the digest matches.
  async function fetchText(urls: string[], sha1: string, target: string, signal?: AbortSignal): Promise<boolean> {
    for (const url of urls) {
      try {
        const response = await send(url, { signal })
        const text = Buffer.from(await response.arrayBuffer())
        // A mirror may answer with a web page and status 200, so the status alone proves nothing.
        // The next address gets its turn.
        if (!response.ok || createHash('sha1').update(text).digest('hex') !== sha1) continue
        await replaceFile(target, text)
        return true
      } catch (error) {
        // After an abort, the error has to leave the loop. Otherwise the remaining addresses would
        // be tried and logged as failures too.
        signal?.throwIfAborted()
        warn?.(`Failed to download mojmap from ${url}`, error)
      }
    }
    return false
  }
}

/** Converts the mappings with the installer's own library, as the processor would. */
async function formatMinecraftSrg(
  { jar, classpath, outputs }: ResolvedProcessor,
  source: string,
  target: string,
  java: string,
  folder: MinecraftFolder,
  signal?: AbortSignal,
): Promise<void> {
  // The jars of the processor form the class path, as the converter in them is what `Main` runs
  // with.
  const libraries = [...classpath, jar].map((name) => folder.getLibraryByPath(LibraryInfo.resolve(name).path))
  const classes = await mkdtemp(join(tmpdir(), 'installer-'))
  try {
    await writeFile(join(classes, 'Main.class'), MAIN_CLASS)
    // Java starts in the folder of the class, as on Windows some folder names cannot be passed in its arguments.
    await runJava(java, ['-cp', [...libraries, '.'].join(delimiter), 'Main', source, target, outputs[target]!], { cwd: classes, signal })
  } finally {
    await removeFolder(classes)
  }
}
