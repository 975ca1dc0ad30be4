/*
 * Creates a version file for LiteLoader on top of a game version that is already installed.
 * `installLiteloaderTask` reads the parent's version file, `buildVersionInfo` derives the new one
 * from it and the LiteLoader record, and the task returns the new id. Nothing is downloaded: the
 * libraries are only listed, with the repositories they come from.
 */
import { readFile } from 'node:fs/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import type { LiteloaderVersion } from '#shared/services/InstallService'
import type { LibraryEntry, VersionManifest } from '#shared/versions/VersionManifest'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { parseJson } from '../../files/parseJson.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { FORGE_MAVEN, LITELOADER_RELEASES, LITELOADER_SNAPSHOTS } from '../../network/services.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'

/** Version file with the id of the version whose jar is started. Some other launchers need that field. */
type ManifestWithJar = VersionManifest & { jar?: string }

/**
 * The game version appears twice: "1.12.2" with LiteLoader version "X" gives
 * "1.12.2-Liteloader1.12.2-X".
 */
export const getLiteloaderVersionId = ({ mcversion, version }: LiteloaderVersion) => `${mcversion}-Liteloader${mcversion}-${version}`

export function installLiteloaderTask(record: LiteloaderVersion, location: MinecraftLocation) {
  return task(
    'installLiteloader',
    async () => {
      const folder = MinecraftFolder.from(location)
      const version = record.mcversion
      const path = folder.getVersionJson(version)
      const parent = await readFile(path, 'utf8').catch(handleOnlyNotFound)
      // The parent must be installed first, because its id, jar and argument format all go into
      // the new file. A parent file that is not found gets this specific error, with the path that
      // was tried.
      if (parent === undefined) throw new AnyError('MissingVersionJson', '', undefined, { version, path })
      const manifest = buildVersionInfo(record, parseJson(parent))
      await replaceFile(folder.getVersionJson(manifest.id), JSON.stringify(manifest, null, 4))
      return manifest.id
    },
    { id: record.version },
  )
}

function buildVersionInfo(record: LiteloaderVersion, parent: ManifestWithJar): ManifestWithJar {
  const { version, type, tweakClass } = record
  // The timestamp is in seconds, while `Date` expects milliseconds: "60" becomes 60000, one minute
  // after the epoch. A value that is not a number makes `toISOString` throw, so no file is
  // written.
  const time = new Date(Number(record.timestamp) * 1000).toISOString()
  const repository = type === 'SNAPSHOT' ? LITELOADER_SNAPSHOTS : LITELOADER_RELEASES
  // The arguments follow the parent's format. If the parent has structured `arguments`, only the
  // tweak class is added. Otherwise the old single string is built from the tweak class followed
  // by the parent's full text. `jar` is passed on from the parent if it has one, so a chain of
  // versions still points to the jar at its root.
  return {
    id: getLiteloaderVersionId(record),
    time,
    releaseTime: time,
    type,
    libraries: [{ name: `com.mumfrey:liteloader:${version}`, url: repository }, ...record.libraries.map(processLibraries)],
    mainClass: 'net.minecraft.launchwrapper.Launch',
    inheritsFrom: parent.id,
    jar: parent.jar || parent.id,
    ...(parent.arguments
      ? { arguments: { game: ['--tweakClass', tweakClass], jvm: [] } }
      : { minecraftArguments: `--tweakClass ${tweakClass} ${parent.minecraftArguments}` }),
  }
}

/** LiteLoader needs builds of ASM that only Forge's repository has, not the game's own library server. */
function processLibraries(library: LibraryEntry): LibraryEntry {
  // Only an entry whose sole key is `name` is changed, so one that already has a URL or other
  // details keeps them.
  const isBare = Object.keys(library).length === 1 && library.name?.startsWith('org.ow2.asm')
  return isBare ? { ...library, url: FORGE_MAVEN } : library
}
