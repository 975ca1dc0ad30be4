/*
 * Turns the profile of a loader's installer into an installed version, for the client or the
 * server. The order is fixed: libraries of the profile, processors, then libraries of the version
 * itself, and the profile is finished at the end. The processors run from the first set of
 * libraries, and the second set may list files that the processors make.
 */
import { readFile } from 'node:fs/promises'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { task } from '../../../core/tasks/TaskRoutine.ts'
import { checksum } from '../../../files/checksum.ts'
import { parseJson } from '../../../files/parseJson.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { resolveLibraries } from '../../versions/libraries.ts'
import { MinecraftFolder, type MinecraftLocation } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { InstallLibraryTask } from '../installLibraries.ts'
import { finishProfile } from './installedProfile.ts'
import { PostProcessingTask } from './PostProcessingTask.ts'
import { resolveProcessors, type ResolvedProcessor } from './processors.ts'
import { createServerProfile } from './serverProfile.ts'

/** Installs a version by the profile from its installer. Skips what is done already. */
export function installByProfileTask(profile: InstallProfile, location: MinecraftLocation, options: InstallerOptions) {
  return task('installByProfile', async function () {
    const { side = 'client', warn } = options
    const folder = MinecraftFolder.from(location)
    const { version } = profile
    const installLibraries = (libraries: VersionManifest['libraries'] = []) =>
      this.yield(new InstallLibraryTask(resolveLibraries(libraries), folder, options).setName('library', { lib: version }))

    await installLibraries(profile.libraries)
    // The list depends on the side. It can be empty, and then no task for processors is started.
    const processors = resolveProcessors(side, profile, folder)
    if (processors.length > 0) await this.yield(new PostProcessingTask(processors, folder, options))

    const manifest: VersionManifest = parseJson(await readFile(folder.getVersionJson(version), 'utf8'))
    if (side === 'client') {
      // This has to come before the libraries are installed. With the old digests, files just made
      // here would count as damaged and be downloaded.
      await describeOutputs(manifest, processors, folder)
      await installLibraries(manifest.libraries)
    } else {
      // The server gets a version file of its own, so the client's file with the same id stays as
      // it is.
      const server = await createServerProfile(profile, manifest, folder)
      await installLibraries(server.libraries)
      await replaceFile(folder.getVersionServerJson(version), JSON.stringify(server, null, 4))
    }
    await finishProfile(folder, profile, side, warn)
  })
}

/**
 * Some versions list generated files as libraries, with digests that only the loader's own build has. Replaces these digests by
 * those of the local files, which could not be downloaded again.
 */
async function describeOutputs(manifest: VersionManifest, processors: ResolvedProcessor[], folder: MinecraftFolder) {
  // The keys of the outputs are file paths, which makes them comparable with the paths of the
  // libraries below.
  const outputs = new Set(processors.flatMap((processor) => Object.keys(processor.outputs)))
  let isChanged = false
  for (const { downloads } of manifest.libraries ?? []) {
    const file = downloads?.artifact?.path && folder.getLibraryByPath(downloads.artifact.path)
    // Libraries that no processor makes keep their published digest, which their download is
    // checked against.
    if (!file || !outputs.has(file)) continue
    Object.assign(downloads!.artifact!, { sha1: await checksum(file, 'sha1'), size: -1 })
    isChanged = true
  }
  // The version file is written just if a digest was replaced, so other versions keep their file
  // untouched.
  if (isChanged) await replaceFile(folder.getVersionJson(manifest.id), JSON.stringify(manifest))
}
