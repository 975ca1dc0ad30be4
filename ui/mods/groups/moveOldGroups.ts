import type { ModGroups } from './modGroups.ts'
import { mergeGroups } from './modGroups.ts'

const KEY = 'modsGrouping'

/** Groups of mods in the local storage, where earlier versions kept them: for each instance, the names of the groups by file. */
type OldGroups = Record<string, Record<string, string>>

/**
 * Moves the groups of mods that earlier versions have kept in the local storage to the instances. Those of an instance are removed
 * from the storage once the instance has them.
 * @param read returns the current groups of an instance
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
      // The instance may be deleted, or its disk not connected. Go on with the groups of the other instances.
      console.warn(`Failed to hand over the mod groups of ${path}.`, error)
      continue
    }
    delete left[path]
    storage.setItem(KEY, JSON.stringify(left))
  }
  if (Object.keys(left).length === 0) storage.removeItem(KEY)
}
