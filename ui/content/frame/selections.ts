import type { InjectionKey, Ref } from 'vue'
import type { ProjectEntry } from '../ProjectEntry.ts'

/** The projects that the user has selected, by id. A deselected one may stay with `false`. */
export type Selections = ReadonlyMap<string, boolean>

/** Key under which a page provides the selected projects to its rows. The map is always replaced, never changed. */
export const kSelections: InjectionKey<Ref<Selections>> = Symbol('selections')

/** Whether an item of a list is a project, and not another row such as a title. */
export const isProjectEntry = <Entry extends ProjectEntry = ProjectEntry>(item: unknown): item is Entry =>
  typeof item === 'object' && !!item && 'id' in item && 'installed' in item

export const select = (entries: ProjectEntry[]): Selections => new Map(entries.map(({ id }) => [id, true]))

/** The projects from one row to another, including both. Without `from`, the range begins at the start of the list. */
export function listRange<Item>(items: Item[], from: Item | undefined, to: Item) {
  const ends = [Math.max(0, items.indexOf(from!)), items.indexOf(to)].sort((one, other) => one - other)
  return items.slice(ends[0], ends[1]! + 1).filter((item) => isProjectEntry(item))
}
