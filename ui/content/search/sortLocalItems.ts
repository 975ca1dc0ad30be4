/*
 * Holds the sort orders for local items and applies one by reading its value in two parts: the
 * beginning picks time or name, the ending the direction. New values have to follow this pattern
 * to take effect.
 */
import { compareNames } from '../../shell/util/compareNames.ts'
import type { ProjectEntry } from '../ProjectEntry.ts'

export const LOCAL_SORTS = [
  { value: 'alpha_asc', text: 'sortBy.alphabetAsc', icon: 'tarq:sortUp' },
  { value: 'alpha_desc', text: 'sortBy.alphabetDesc', icon: 'tarq:sortDown' },
  { value: 'time_asc', text: 'sortBy.timeAsc', icon: 'tarq:sortDateUp' },
  { value: 'time_desc', text: 'sortBy.timeDesc', icon: 'tarq:sortDateDown' },
] as const

type Sortable = Pick<Partial<ProjectEntry>, 'title' | 'installed'> & { name?: string; mtime?: number }

/** Sorts a list, such as that of the installed mods, in place. Without a sort order, it stays as it is. */
export function sortLocalItems<Item extends Sortable>(sort: string, items: Item[]): Item[] {
  const direction = sort.endsWith('asc') ? 1 : -1
  // An item's own time goes first, then that of its first installed file. Items with neither count
  // as 0, the oldest.
  const getTime = ({ mtime, installed }: Item) => mtime ?? installed?.[0]?.mtime ?? 0
  const getName = ({ title, name }: Item) => title ?? name ?? ''

  if (sort.startsWith('time')) {
    items.sort((one, other) => (getTime(one) - getTime(other)) * direction)
  } else if (sort.startsWith('alpha')) {
    items.sort((one, other) => compareNames(getName(one), getName(other)) * direction)
  }
  return items
}
