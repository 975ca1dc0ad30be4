import { chmod, readFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { linkOrCopyFile, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists, missing } from '../../files/presence.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { finishFolder, getUnfinishedPath } from '../../files/unfinishedFolder.ts'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'
import { getDownloadBaseOptions, type DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { replaceHost } from '../../network/download/urls.ts'
import { JAVA_RUNTIMES } from '../../network/services.ts'
import { getJavaPlatform, type JavaPlatform } from './javaPlatform.ts'

interface JavaRuntimeEntry {
  /** Where the list of the runtime's files is published. */
  manifest: { url: string; sha1: string }
  version: { name: string }
}

/** Name of the file in a runtime's folder that lists the runtime's files. */
const MANIFEST = 'manifest.json'

type RuntimesOfPlatform = Record<string, JavaRuntimeEntry[]>

/** Paths of files are relative to the runtime's folder, targets of links to the folder of the link. */
interface JavaRuntimeManifest {
  files: Record<string, RuntimeFile | { type: 'directory' } | { type: 'link'; target: string }>
}

interface RuntimeFile {
  type: 'file'
  executable?: boolean
  downloads: { raw: { url: string; sha1: string; size: number } }
}

/** URLs of a file, in the order in which they are tried: the mirrors first. */
function normalizeUrls(url: string, mirrors: string[]): string[] {
  return [...new Set([...mirrors.map((mirror) => replaceHost(url, mirror)), url])]
}

/** Timeout for each URL of the list of official Java runtimes, in ms. Short, as a mirror or a Zulu build can be used instead. */
const PATIENCE = 10_000

/** Finds the official Java runtime for this system. Undefined if the game's makers have none, or no URL answers. */
export async function getOfficialJavaManifest(
  send: typeof fetch,
  component: string,
  mirrors: string[],
  platform = getJavaPlatform(),
): Promise<JavaRuntimeEntry | undefined> {
  for (const url of normalizeUrls(JAVA_RUNTIMES, mirrors)) {
    try {
      const response = await send(url, { signal: AbortSignal.timeout(PATIENCE) })
      if (response.ok) return resolveTargetPlatform(await response.json(), platform)?.[component]?.[0]
    } catch {
      // Try the next URL.
    }
  }
}

export function resolveTargetPlatform(index: Record<string, RuntimesOfPlatform>, platform: JavaPlatform) {
  const { os, arch, isMusl } = platform
  if (os === 'win32') return index[{ ia32: 'windows-x86', arm64: 'windows-arm64' }[arch] ?? 'windows-x64']
  if (os === 'darwin') return index[arch === 'arm64' ? 'mac-os-arm64' : 'mac-os']
  // The game's makers publish no runtimes for Linux on other processors, or with musl as its C library.
  const key = { x64: 'linux', ia32: 'linux-i386' }[arch]
  return key && !isMusl ? index[key] : undefined
}

/** Installs a runtime file by file. Reuses files of an interrupted install and of an older runtime. */
export function installJavaRuntimeWithJsonTask(target: JavaRuntimeEntry, destination: string, mirrors: string[], downloadOptions: DownloadOptions) {
  const options = getDownloadBaseOptions(downloadOptions)
  return task('installJavaRuntime', async function () {
    const { url, sha1 } = target.manifest
    const folder = getUnfinishedPath(destination)
    const manifestFile = join(folder, MANIFEST)
    await this.yield(
      new DownloadTask({
        ...options,
        url: normalizeUrls(url, mirrors),
        destination: manifestFile,
        validator: { algorithm: 'sha1', hash: sha1 },
      }).setName('download'),
    )
    const manifest: JavaRuntimeManifest = JSON.parse(await readFile(manifestFile, 'utf8'))
    const entries = Object.entries(manifest.files).map(([name, entry]) => ({ ...entry, name, path: resolveInside(folder, name) }))

    const files = entries.filter((entry) => entry.type === 'file')
    if (await exists(destination)) {
      for (const { name, path } of files) {
        await makeFolder(dirname(path))
        await linkOrCopyFile(join(destination, name), path).catch(() => {})
      }
    }
    await this.yield(
      new DownloadMultipleTask(
        files.map(({ path, downloads: { raw } }) => ({
          ...options,
          url: normalizeUrls(raw.url, mirrors),
          destination: path,
          validator: { algorithm: 'sha1', hash: raw.sha1 },
          expectedTotal: raw.size,
        })),
      ).setName('download'),
    )

    await Promise.all(
      entries.map(async (entry) => {
        const { type, path } = entry
        if (type === 'directory') await makeFolder(path)
        else if (type === 'link') await linkFile(resolveInside(folder, resolve(dirname(path), entry.target)), path)
        else if (entry.executable) await chmod(path, 0o755)
      }),
    )
    await finishFolder(destination)
  })
}

/** Earlier launchers left incomplete runtimes, as virus scanners do. `java -version` still works then, but no game does. */
export async function isWholeRuntime(folder: string): Promise<boolean> {
  const manifest: Partial<JavaRuntimeManifest> | undefined = await tryReadJson(join(folder, MANIFEST))
  const files = Object.entries(manifest?.files ?? {}).filter(([, { type }]) => type === 'file')
  return !(await Promise.all(files.map(([name]) => missing(join(folder, name))))).includes(true)
}

/** Creates a link within a runtime. Ignores errors, as the runtime may work without it: `installJava` runs it at the end. */
async function linkFile(target: string, path: string) {
  await makeFolder(dirname(path))
  await replaceBy(path, (beside) => linkOrCopyFile(target, beside)).catch(() => {})
}
