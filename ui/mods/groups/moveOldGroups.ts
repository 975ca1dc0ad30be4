import type { ModGroups } from './modGroups.ts'
import { mergeGroups } from './modGroups.ts'

const KEY = 'modsGrouping'

/** The groups were once kept by the page: for each instance the groups' names by their files. */
type OldGroups = Record<string, Record<string, string>>

/**
 * Hands over what an earlier version kept in the page's storage. An instance leaves it only once its groups are saved.
 *
 * @param read gives the groups that an instance has by now
 */
export async function moveOldGroups(
  storage: Storage,
  read: (instancePath: string) => Promise<ModGroups>,
  save: (instancePath: string, groups: ModGroups) => Promise<void>,
) {
  const text = storage.getItem(KEY)
  if (!text) return
  const left = JSON.parse(text) as OldGroups
  for (const [path, groupOfFiles] of Object.entries(left)) {
    const groups = Object.entries(groupOfFiles).map(([file, name]) => ({ [name]: { color: '', files: [file] } }))
    try {
      await save(path, groups.reduce(mergeGroups, await read(path)))
    } catch (error) {
      // It may be gone for good, or its disk away for now. The others need not wait for it.
      console.warn(`Failed to hand over the mod groups of ${path}.`, error)
      continue
    }
    delete left[path]
    storage.setItem(KEY, JSON.stringify(left))
  }
  if (Object.keys(left).length === 0) storage.removeItem(KEY)
}
