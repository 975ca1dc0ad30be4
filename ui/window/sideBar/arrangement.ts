import type { SideBarGroup } from '../../shell/instances/SideBarGroup.ts'
import { createId } from '../../shell/util/createId.ts'

/** Entry of the side bar: the path of an instance outside of groups, or a group. Every instance occurs once, and no group is empty. */
export type SideBarEntry = string | SideBarGroup

const idOf = (entry: SideBarEntry) => (typeof entry === 'string' ? entry : entry.id)

/** Removes missing instances from the side bar's entries, and adds new ones at the end. */
export function synchronise(entries: SideBarEntry[], paths: string[]): SideBarEntry[] {
  const left = new Set(paths)
  const take = (path: string) => left.delete(path)
  const kept = entries.filter((entry) => typeof entry !== 'string' || take(entry))
  return [...changeGroups(kept, (members) => members.filter(take)), ...left]
}

/** Like `synchronise`, but only the instances in `removed` lose their place. Others may be missing because their disk is disconnected. */
export function keepPlaces(entries: SideBarEntry[], paths: string[], removed: string[]): SideBarEntry[] {
  const known = entries.flatMap((entry) => (typeof entry === 'string' ? entry : entry.instances))
  return synchronise(entries, [...known.filter((path) => !removed.includes(path)), ...paths])
}

/** Moves a group or an instance in the side bar before or after another entry. Both are given by their ids. */
export function move(entries: SideBarEntry[], dragged: string, target: string, before: boolean): SideBarEntry[] {
  const moved = find(entries, dragged)
  const surrounding = entries.find((entry) => idOf(entry) === target || isMember(target, entry))
  if (!moved || !surrounding || moved === surrounding || dragged === target) return entries

  // Groups do not nest: a group that is dropped next to a member of another group goes next to that group.
  const place = typeof moved === 'string' ? target : idOf(surrounding)
  const insert = <Entry extends SideBarEntry>(list: Entry[]) =>
    list.flatMap((entry) => {
      const others = idOf(entry) === dragged ? [] : [entry]
      if (idOf(entry) !== place) return others
      return before ? [moved as Entry, ...others] : [...others, moved as Entry]
    })
  return changeGroups(insert(entries), insert)
}

/** Moves an instance of the side bar into a group, or creates a group from it and a single instance. */
export function group(entries: SideBarEntry[], dragged: string, target: string): SideBarEntry[] {
  const host = entries.find((entry) => idOf(entry) === target)
  if (typeof find(entries, dragged) !== 'string' || !host || dragged === target) return entries

  const into = typeof host === 'string' ? { id: createId(), name: '', color: '', instances: [host] } : host
  const others = entries.filter((entry) => entry !== dragged).map((entry) => (entry === host ? into : entry))
  return changeGroups(others, (members, { id }) => {
    const rest = members.filter((path) => path !== dragged)
    return id === into.id ? [...rest, dragged] : rest
  })
}

const isMember = (path: string, entry: SideBarEntry) => typeof entry !== 'string' && entry.instances.includes(path)

const find = (entries: SideBarEntry[], id: string) =>
  entries.find((entry) => idOf(entry) === id) ?? (entries.some((entry) => isMember(id, entry)) ? id : undefined)

/** Changes the members of each group in the side bar, and removes groups that become empty. */
function changeGroups(entries: SideBarEntry[], change: (members: string[], group: SideBarGroup) => string[]): SideBarEntry[] {
  return entries
    .map((entry) => (typeof entry === 'string' ? entry : { ...entry, instances: change(entry.instances, entry) }))
    .filter((entry) => typeof entry === 'string' || entry.instances.length > 0)
}
