import { compareProjects } from '#shared/instances/modIdentity'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { isProjectEntry, type Selections } from './selections.ts'

interface ListSelection {
  /** Path of the open page, without the query. */
  path: string
  /** Identifies the page's list by instance, page and view, regardless of the search. */
  list: string
  isLocal: boolean
  items: readonly unknown[]
  /** Id of the selected entry, or a reference such as "modrinth:AANobbMI", whose project may be missing in the list. */
  id: string
  /** Id of the entry that was selected when this list was last open. */
  last: string
  /** Entries that the user has selected together, for an action on all of them. */
  picked: Selections
}

export interface FollowedSelection extends ListSelection {
  /** Installed files of all entries that were ever in the list, by the entries' ids. They identify an entry whose id has changed. */
  files: ReadonlyMap<string, ProjectFile[]>
  /** Id that the selected project had when it was selected. It may have changed since then. */
  project: string
}

/** Updates the selected projects of a page after a change of its list or its URL. */
export function followSelection(before: FollowedSelection, now: ListSelection): FollowedSelection {
  const entries = now.items.filter((item) => isProjectEntry(item))
  const isListed = (id: string) => entries.some((entry) => entry.id === id)

  /**
   * Finds the current id of an entry. Ids change when a market recognises a project, and sometimes when its file is renamed or
   * replaced by another version.
   */
  function follow(id: string) {
    const files = before.files.get(id)
    if (!files || isListed(id)) return id
    return entries.find(({ installed }) => installed.some((file) => files.some((each) => isSameFile(file, each))))?.id ?? id
  }

  const old = follow(before.id)
  let id = follow(now.id)
  // A link to the open page, such as its tab, does not change the selection.
  if (!id && now.path === before.path && now.isLocal === before.isLocal && isListed(old)) id = old
  // When a list opens, select what was selected there last, or the first entry.
  const isReference = /^(modrinth|curseforge):/.test(id)
  const [first] = now.items
  const last = follow(now.last)
  if (!isReference && (!before.items.length || now.list !== before.list) && isListed(last)) id = last
  else if (!isReference && !before.items.length && isProjectEntry(first)) id = first.id

  // Entries stay selected together only in the same list, and until a link leads to another project.
  const picked = new Map([...now.picked].map(([each, isPicked]) => [follow(each), isPicked]))
  const isKept = now.isLocal === before.isLocal && (id === old || picked.has(id))

  const files = new Map([...before.files, ...entries.map((entry) => [entry.id, entry.installed] as const)])
  return { ...now, id, picked: isKept ? picked : new Map(), files, project: id === old ? before.project : id }
}

/** Whether two files are the same, or belong to the same project. Packs that come with the game have neither a path nor a hash. */
const isSameFile = (one: ProjectFile, other: ProjectFile) =>
  (['path', 'hash'] as const).some((name) => !!one[name] && one[name] === other[name]) || compareProjects(one, other)
