import { compareProjects } from '#shared/instances/modIdentity'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { createLocalEntry, type ProjectEntry } from './ProjectEntry.ts'

/**
 * Groups files that have a title or a market's project in common. Different projects stay apart even if their titles are equal, as
 * the user may want to delete only one.
 * @param describe returns the data of an entry from its first file
 */
export function groupLocalFiles<File extends ProjectFile>(
  files: File[],
  describe: (file: File) => Pick<ProjectEntry<File>, 'id' | 'title'> & Partial<ProjectEntry<File>>,
  isInstalled: (file: File) => boolean = () => true,
): ProjectEntry<File>[] {
  const index = new Map<string, ProjectEntry<File>>()
  const entries: ProjectEntry<File>[] = []
  for (const file of files) {
    const description = describe(file)
    const modrinthProjectId = file.modrinth?.projectId
    const curseforgeProjectId = file.curseforge?.projectId
    const keys = [description.title, modrinthProjectId, curseforgeProjectId].filter(Boolean).map(String)

    let entry = keys.map((key) => index.get(key)).find((found) => found && !found.files.some((other) => compareProjects(file, other) === false))
    if (!entry) {
      entry = createLocalEntry<File>(description)
      entries.push(entry)
      for (const key of keys) index.set(key, entry)
    }
    // Take the market's ids from a later file if the first one has none, such as a build of the user's own.
    entry.modrinthProjectId ??= modrinthProjectId
    entry.curseforgeProjectId ??= curseforgeProjectId
    entry.files.push(file)
    if (isInstalled(file)) {
      entry.installed.push(file)
      entry.disabled = !entry.installed.some(({ enabled }) => enabled)
    }
  }
  return entries
}
