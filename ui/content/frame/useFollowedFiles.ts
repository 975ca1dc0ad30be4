import { watch } from 'vue'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { ProjectEntry } from '../ProjectEntry.ts'

/**
 * Keeps an eye on the files of some entries. An entry gets another id when a market recognises it, and some when they are
 * renamed or another version takes their place; to the user it is the same.
 *
 * @param getIds of the entries that matter
 * @param onNewId hears which entry has the file now
 */
export function useFollowedFiles(getEntries: () => ProjectEntry[], getIds: () => string[], onNewId: (oldId: string, newId: string) => void) {
  /** As they were last seen, by the ids of the entries. */
  let followed = new Map<string, ProjectFile[]>()

  watch(
    [getEntries, getIds],
    ([entries, ids]) => {
      const before = followed
      followed = new Map(ids.map((id) => [id, entries.find((entry) => entry.id === id)?.installed ?? before.get(id) ?? []]))
      for (const [id, files] of followed) {
        if (entries.some((entry) => entry.id === id)) continue
        const heir = entries.find(({ installed }) => installed.some((file) => files.some((each) => isSameFile(file, each))))
        if (heir) onNewId(id, heir.id)
      }
    },
    { immediate: true },
  )
}

/** What comes with the game has none of these. */
const isSameFile = (one: ProjectFile, other: ProjectFile) =>
  [
    ({ path }: ProjectFile) => path,
    ({ hash }: ProjectFile) => hash,
    ({ modrinth }: ProjectFile) => modrinth?.projectId,
    ({ curseforge }: ProjectFile) => curseforge?.projectId,
  ].some((read) => !!read(one) && read(one) === read(other))
