import type { InjectionKey, Ref } from 'vue'
import type { ProjectEntry } from '../ProjectEntry.ts'

/** The projects that the user has picked, by their ids. One that was unpicked again may stay with `false`. */
export type Selections = ReadonlyMap<string, boolean>

/** A page provides it when its rows need to know what else is picked. It is always replaced, never changed. */
export const kSelections: InjectionKey<Ref<Selections>> = Symbol('selections')

/** Tells the projects of a list from what else the page puts between them. */
export const isProjectEntry = <Entry extends ProjectEntry = ProjectEntry>(item: unknown): item is Entry =>
  typeof item === 'object' && !!item && 'id' in item && 'installed' in item

export const select = (entries: ProjectEntry[]): Selections => new Map(entries.map(({ id }) => [id, true]))

/** The projects between two, both included; from the start of the list when there is no first one. */
export function listRange<Item>(items: Item[], from: Item | undefined, to: Item) {
  const ends = [Math.max(0, items.indexOf(from!)), items.indexOf(to)].sort((one, other) => one - other)
  return items.slice(ends[0], ends[1]! + 1).filter((item) => isProjectEntry(item))
}
