import { readFile } from 'node:fs/promises'
import { posix } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { handleOnlyNotFound } from '../../../files/presence.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { getEntriesRecord, open, readAllEntries, readEntry, type Entry, type ZipFile } from '../../../files/zip.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { writeUnfinishedProfile } from './installedProfile.ts'

export interface OpenInstaller {
  jarPath: string
  zip: ZipFile
  entries: Record<string, Entry>
}

export class BadForgeInstallerJarError extends AnyError {
  constructor(
    readonly jarPath: string,
    readonly entry?: string,
  ) {
    const message = entry ? `Missing entry ${entry} in forge installer jar: ${jarPath}` : `Bad forge installer: ${jarPath}`
    super('BadForgeInstallerJarError', message)
  }
}

export async function withInstaller<Result>(jarPath: string, work: (installer: OpenInstaller) => Promise<Result>): Promise<Result> {
  const zip = await open(jarPath)
  try {
    return await work({ jarPath, zip, entries: getEntriesRecord(await readAllEntries(zip)) })
  } finally {
    zip.close()
  }
}

export async function readJsonEntry({ jarPath, zip, entries }: OpenInstaller, name: string): Promise<any> {
  const entry = entries[name]
  if (!entry) throw new BadForgeInstallerJarError(jarPath, name)
  return JSON.parse(String(await readEntry(zip, entry)))
}

/** Writes an entry to a file, unless the file has the same content already: a running game may have it open. */
export async function extractEntryTo({ zip }: OpenInstaller, entry: Entry, target: string): Promise<void> {
  const content = await readEntry(zip, entry)
  const existing = await readFile(target).catch(handleOnlyNotFound)
  if (!existing?.equals(content)) await replaceFile(target, content)
}

/**
 * Copies all files from an installer to their places, the version file last: every version in the list then only lacks the work
 * of its processors.
 * @param name Maven coordinate of the loader
 */
export async function unpackInstaller(
  installer: OpenInstaller,
  folder: MinecraftFolder,
  name: string,
  inheritsFrom: string,
  side: LaunchSide,
): Promise<InstallProfile> {
  const { entries } = installer
  const manifest: VersionManifest = { ...(await readJsonEntry(installer, 'version.json')), inheritsFrom }
  const profile: InstallProfile = { data: {}, ...(await readJsonEntry(installer, 'install_profile.json')), version: manifest.id }
  profile.data!.INSTALLER = { client: `[${name}:installer]`, server: `[${name}:installer]` }

  for (const [path, entry] of Object.entries(entries)) {
    if (path.startsWith('maven/') && !path.endsWith('/')) {
      await extractEntryTo(installer, entry, folder.getLibraryByPath(path.slice('maven/'.length)))
    }
  }
  // These files contain the command line of a server. `createServerProfile` reads them next to the installer.
  const { path: installerPath } = LibraryInfo.resolve(`${name}:installer`)
  for (const script of ['run.sh', 'run.bat', 'unix_args.txt', 'win_args.txt', 'user_jvm_args.txt']) {
    const entry = entries[`data/${script}`]
    if (entry) await extractEntryTo(installer, entry, folder.getLibraryByPath(installerPath.replace(/[^/]+$/, script)))
  }
  for (const values of Object.values(profile.data!)) {
    for (const each of ['client', 'server'] as const) {
      const entry = entries[values[each]?.slice(1)]
      if (!entry || !values[each].startsWith('/')) continue
      // For example, "/data/client.lzma" becomes a library with the classifier "clientdata".
      const { dir, name: file, ext } = posix.parse(entry.fileName)
      const coordinate = `${name}:${file}${dir.replaceAll('/', '')}@${ext.slice(1)}`
      await extractEntryTo(installer, entry, folder.getLibraryByPath(LibraryInfo.resolve(coordinate).path))
      values[each] = `[${coordinate}]`
    }
  }
  await writeUnfinishedProfile(folder, profile, side)
  await replaceFile(folder.getVersionJson(manifest.id), JSON.stringify(manifest))
  return profile
}
