import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import type { ProjectEntry } from './ProjectEntry.ts'

/**
 * Merges entries of the same project, so that the markets' results show what is installed.
 * @param shown entries of the list, in its order
 * @param known entries whose data are only added to those in `shown`
 */
export function mergeProjectEntries<File extends ProjectFile>(shown: ProjectEntry<File>[], known: ProjectEntry<File>[]): ProjectEntry<File>[] {
  const index = new Map<string, ProjectEntry<File>>()
  const result: ProjectEntry<File>[] = []

  const register = (entry: ProjectEntry<File>) => {
    for (const key of [entry.id, entry.curseforgeProjectId, entry.modrinthProjectId]) if (key && !index.has(String(key))) index.set(String(key), entry)
  }
  const find = ({ id, curseforgeProjectId, modrinthProjectId }: ProjectEntry<File>) =>
    index.get(id) ?? index.get(String(curseforgeProjectId ?? modrinthProjectId ?? ''))

  /** If both markets have found the project, adds its installed files to both rows. */
  const tellTwins = ({ curseforgeProjectId, modrinthProjectId, installed, files }: ProjectEntry<File>, told: ProjectEntry<File>) => {
    for (const id of [curseforgeProjectId, modrinthProjectId]) {
      const twin = id && index.get(String(id))
      if (twin && twin !== told) Object.assign(twin, { installed: unite(twin.installed, installed), files: unite(twin.files, files) })
    }
  }

  for (const [entries, isShown] of [
    [shown, true],
    [known, false],
  ] as const) {
    for (const entry of entries) {
      const existing = find(entry)
      // Change a copy of the entry, as the original belongs to another list.
      const merged = existing ? addTo(existing, withoutTexts(entry, existing)) : { ...entry }
      if (!existing && isShown) result.push(merged)
      if (!isShown) tellTwins(entry, merged)
      register(merged)
    }
  }
  return result
}

/**
 * Removes title, description and the like from the entry of an installed project, so that a market's result looks the same after
 * its installation.
 */
const withoutTexts = <File extends ProjectFile>(entry: ProjectEntry<File>, { modrinth, curseforge }: ProjectEntry<File>): ProjectEntry<File> =>
  entry.files.length && (modrinth || curseforge) ? { ...entry, icon: '', title: '', author: '', description: '' } : entry

function addTo<File extends ProjectFile>(entry: ProjectEntry<File>, other: ProjectEntry<File>) {
  return Object.assign(entry, {
    icon: other.icon || entry.icon,
    title: other.title || entry.title,
    author: other.author || entry.author,
    description: other.description || entry.description,
    downloadCount: other.downloadCount || entry.downloadCount,
    followerCount: other.followerCount || entry.followerCount,
    modrinth: other.modrinth ?? entry.modrinth,
    curseforge: other.curseforge ?? entry.curseforge,
    files: unite(entry.files, other.files),
    installed: unite(entry.installed, other.installed),
    curseforgeProjectId: entry.curseforgeProjectId ?? other.curseforgeProjectId,
    modrinthProjectId: entry.modrinthProjectId ?? other.modrinthProjectId,
  })
}

const unite = <File extends ProjectFile>(files: File[], others: File[]): File[] => [...new Map([...files, ...others].map((file) => [file.path, file])).values()]
