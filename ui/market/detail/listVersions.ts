/*
 * Merges the versions that a market offers with the files that the instance has, into one list for
 * the panel. Matching uses up the installed files, and those left over become entries of their
 * own. The changelog is added to the selected entry in a separate step.
 */
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { getMinecraftDependencyRange } from '../../instance/mods/compatibility/getModDependencies.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { basename } from '../../shell/util/basename.ts'
import type { ProjectVersion } from '../panel/ProjectDetail.ts'

/**
 * Lists the versions that a market offers, followed by installed files of other versions.
 * @param getVersionId returns the market's id for the version of a file
 */
export function listVersions<File extends ProjectFile>(
  offered: Omit<ProjectVersion, 'installed' | 'changelogLoading'>[],
  installed: File[],
  getVersionId: (file: File) => string | undefined,
): ProjectVersion[] {
  // Files not yet matched to an offered version; `take` removes from it.
  const left = new Set(installed)
  const take = (id: string) => {
    const file = [...left].find((each) => getVersionId(each) === id)
    if (file) left.delete(file)
    // Without a file `enabled` is undefined, so the version counts as neither installed nor
    // disabled.
    return { installed: !!file, disabled: file?.enabled === false }
  }
  // The order matters: the offered versions must take their files before the rest is read. With A
  // and B offered and files of B and C installed, the list is A, B as installed, then C. A file
  // without an id at this market is identified by its path.
  return [
    ...offered.map((version) => ({ ...version, ...take(version.id), changelogLoading: false })),
    ...[...left].map((file) => describeFile(file, getVersionId(file) ?? file.path)),
  ]
}

/**
 * A text that is already there stays visible while it is loaded again, as the loading mark is set
 * only without one.
 */
export const addChangelog = (versions: ProjectVersion[], versionId: string | undefined, changelog: string | undefined, isLoading: boolean) =>
  versions.map((version) => (version.id === versionId ? { ...version, changelog, changelogLoading: isLoading && !changelog } : version))

function describeFile(file: ProjectFile & Partial<Pick<ModFile, 'modLoaders' | 'dependencies'>>, id: string): ProjectVersion {
  const { path, version, modLoaders = [], dependencies } = file
  return {
    id,
    name: basename(path),
    version,
    type: 'release',
    installed: true,
    disabled: !file.enabled,
    downloadCount: 0,
    loaders: modLoaders,
    minecraftVersion: (dependencies && getMinecraftDependencyRange({ dependencies })) ?? '',
    createdDate: '',
    changelogLoading: false,
  }
}
