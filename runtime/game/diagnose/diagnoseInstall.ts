/*
 * Checks an install profile against the disk: the libraries that the installer needs, and the
 * files that its processors generate. Both kinds go through diagnoseFile at the same time, and
 * each issue carries the library or processor that it belongs to, so that a caller can tell what
 * to repair. The result keeps the profile and lists library issues before processor issues,
 * whatever check ends first.
 */
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { InstallProfileReport, LibraryIssue, ProcessorIssue } from '#shared/services/DiagnoseService'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import { resolveProcessors } from '../install/forge/processors.ts'
import { resolveLibraries } from '../versions/libraries.ts'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { diagnoseFile, type DiagnoseOptions } from './diagnoseFile.ts'

/**
 * Checks the files that an installer has generated.
 * @param isFinished whether the install was finished once. The game then no longer needs the installer's own libraries, but a server's jar
 * may be one of them
 */
export async function diagnoseInstall(
  profile: InstallProfile,
  folder: MinecraftFolder,
  { side = 'client', isFinished = false, ...options }: DiagnoseOptions & { side?: LaunchSide; isFinished?: boolean } = {},
): Promise<InstallProfileReport> {
  const diagnoseLibrary = async (library: LibraryIssue['library']) => {
    const hint = 'Problem on install_profile! Please consider to use Installer.installByProfile to fix.'
    const { path, sha1: expectedChecksum } = library.download
    const issue = await diagnoseFile({ file: folder.getLibraryByPath(path), expectedChecksum, role: 'library', hint }, options)
    return issue && { ...issue, library }
  }
  // If the digest is empty, diagnoseFile only reports an output that is missing or an empty file.
  const diagnoseOutput = async (processor: ProcessorIssue['processor'], file: string, expectedChecksum: string) => {
    const issue = await diagnoseFile({ file, expectedChecksum, role: 'processor', hint: 'Re-install this installer profile!' }, options)
    return issue && { ...issue, processor }
  }
  // A processor can have several outputs. One with two of them becomes two entries here, each
  // checked on its own.
  const outputs = resolveProcessors(side, profile, folder).flatMap((processor) =>
    Object.entries(processor.outputs).map(([file, sha1]) => ({ processor, file, sha1 })),
  )
  // The libraries are only skipped for a client whose install was finished.
  const issues = await Promise.all([
    ...(isFinished && side === 'client' ? [] : resolveLibraries(profile.libraries).map(diagnoseLibrary)),
    ...outputs.map(({ processor, file, sha1 }) => diagnoseOutput(processor, file, sha1)),
  ])
  return { minecraftLocation: { root: folder.root }, installProfile: profile, issues: issues.filter((issue) => issue !== undefined) }
}
