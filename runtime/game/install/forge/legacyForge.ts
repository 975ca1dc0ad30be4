import { stat } from 'node:fs/promises'
import { FORGE_DOWNLOADS } from '#shared/network/services'
import { isForgeLibrary } from '#shared/versions/loaderVersions'
import type { LibraryEntry, VersionManifest } from '#shared/versions/VersionManifest'
import { checksum } from '../../../files/checksum.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { readEntry } from '../../../files/zip.ts'
import { FORGE_MAVEN } from '../../../network/services.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { mergeJars } from './mergeJars.ts'
import { BadForgeInstallerJarError, extractEntryTo, readJsonEntry, type OpenInstaller } from './unpackInstaller.ts'

/** Install profile of installers up to Minecraft 1.12.2. It contains the whole version file. */
interface LegacyProfile {
  install?: { filePath?: string; stripMeta?: boolean }
  versionInfo?: VersionManifest
}

/** Installs Forge from an old installer that only contains the loader's jar. */
export async function installFromVersionInfo(installer: OpenInstaller, folder: MinecraftFolder, minecraft: string): Promise<string> {
  const { zip, entries, jarPath } = installer
  const { install = {}, versionInfo }: LegacyProfile = await readJsonEntry(installer, 'install_profile.json')
  const isUniversal = (name: string) => /^(forge-.*-universal\.jar$|minecraftforge-universal-)/.test(name)
  const jar = entries[install.filePath ?? Object.keys(entries).find(isUniversal) ?? '']
  const { libraries = [] } = versionInfo ?? {}
  const library = libraries.find((entry) => isForgeLibrary(LibraryInfo.resolve(entry)))
  if (!versionInfo || !jar || !library) throw new BadForgeInstallerJarError(jarPath)

  const target = folder.getLibraryByPath(LibraryInfo.resolve(library).path)
  // Java refuses Forge's versions of game classes beside the signed originals, so both are merged into one unsigned jar.
  const hasGameClasses = install.stripMeta || /^1\.[1-5](\.|$)/.test(minecraft)
  if (hasGameClasses) await mergeJars([folder.getVersionJar(minecraft), await readEntry(zip, jar)], target)
  else await extractEntryTo(installer, jar, target)
  // The installer has no digest of Forge's jar. Without one, damage to the jar would go unnoticed.
  const described = { ...library, sha1: await checksum(target, 'sha1'), size: (await stat(target)).size }
  const manifest = { ...versionInfo, inheritsFrom: minecraft, libraries: libraries.map((entry) => (entry === library ? described : entry)) }
  return writeVersion(folder, manifest)
}

/** Installs Forge for Minecraft 1.4, which had to be merged into the game's jar. */
export async function installFromUniversalJar(jarPath: string, folder: MinecraftFolder, name: string, minecraft: string): Promise<string> {
  const { path, version } = LibraryInfo.resolve(name)
  const target = folder.getLibraryByPath(path)
  await mergeJars([folder.getVersionJar(minecraft), jarPath], target)
  const time = new Date().toUTCString()
  return writeVersion(folder, {
    id: `${minecraft}-forge-${version}`,
    inheritsFrom: minecraft,
    time,
    type: 'release',
    releaseTime: time,
    minimumLauncherVersion: 4,
    arguments: { game: [], jvm: ['-Dminecraft.applet.TargetDirectory=${game_directory}'] },
    mainClass: 'net.minecraft.launchwrapper.Launch',
    libraries: [{ name, sha1: await checksum(target, 'sha1') }, ...FML_LIBRARIES],
  })
}

/** Creates the entry of a library with a fixed file name: Forge itself looks for it by that name. */
const fmlLibrary = (name: string, path: string, sha1: string, url: string): LibraryEntry => ({
  name,
  downloads: { artifact: { path, sha1, size: -1, url } },
})

const FML_LIBRARIES = [
  fmlLibrary(
    'com.google.guava:guava:12.0.1',
    'guava-12.0.1.jar',
    'b8e78b9af7bf45900e14c6f958486b6ca682195f',
    `${FORGE_MAVEN}com/google/guava/guava/12.0.1/guava-12.0.1.jar`,
  ),
  fmlLibrary(
    'net.sourceforge.argo:argo:2.25',
    'argo-2.25.jar',
    'bb672829fde76cb163004752b86b0484bd0a7f4b',
    `${FORGE_MAVEN}net/sourceforge/argo/argo/2.25/argo-2.25.jar`,
  ),
  fmlLibrary('org.ow2.asm:asm-all:4.0', 'asm-all-4.0.jar', '98308890597acb64047f7e896638e0d98753ae82', `${FORGE_DOWNLOADS}/fmllibs/asm-all-4.0.jar`),
  fmlLibrary(
    'org.bouncycastle:bcprov-jdk15on:1.47',
    'bcprov-jdk15on-147.jar',
    'b6f5d9926b0afbde9f4dbe3db88c5247be7794bb',
    `${FORGE_DOWNLOADS}/fmllibs/bcprov-jdk15on-147.jar`,
  ),
]

async function writeVersion(folder: MinecraftFolder, manifest: VersionManifest): Promise<string> {
  await replaceFile(folder.getVersionJson(manifest.id), JSON.stringify(manifest, null, 4))
  return manifest.id
}
