import { compareProjects } from '#shared/instances/modIdentity'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { isProjectEntry, type Selections } from './selections.ts'

/** What is selected in a list of projects, and all that has a say in it. */
interface ListSelection {
  /** Of the page, without what is selected there. */
  path: string
  /** Names the list with all that it belongs to, whatever the player looks for in it. */
  list: string
  isLocal: boolean
  items: readonly unknown[]
  /** The entry that is selected. Such as "modrinth:AANobbMI" names a project directly, which need not be in the list. */
  id: string
  /** What was selected when this list was open before. */
  last: string
  /** What the user has picked beside it. */
  picked: Selections
}

export interface FollowedSelection extends ListSelection {
  /** What each entry that was ever in the list had when it was last seen. */
  files: ReadonlyMap<string, ProjectFile[]>
  /** The id of the selected project when it was selected. */
  project: string
}

/** Tells what is selected and picked once the list is another, or the address of the page. */
export function followSelection(before: FollowedSelection, now: ListSelection): FollowedSelection {
  const entries = now.items.filter((item) => isProjectEntry(item))
  const isListed = (id: string) => entries.some((entry) => entry.id === id)

  /**
   * An entry gets another id when a market recognises it, and some when they are renamed or another version takes their
   * place; to the user it is the same.
   */
  function follow(id: string) {
    const files = before.files.get(id)
    if (!files || isListed(id)) return id
    return entries.find(({ installed }) => installed.some((file) => files.some((each) => isSameFile(file, each))))?.id ?? id
  }

  const old = follow(before.id)
  let id = follow(now.id)
  // A link to the page that is open, such as its tab, says nothing of what is selected there.
  if (!id && now.path === before.path && now.isLocal === before.isLocal && isListed(old)) id = old
  // Who opens a list sees something at once: what they have seen there last, or its beginning.
  const isReference = /^(modrinth|curseforge):/.test(id)
  const [first] = now.items
  const last = follow(now.last)
  if (!isReference && (!before.items.length || now.list !== before.list) && isListed(last)) id = last
  else if (!isReference && !before.items.length && isProjectEntry(first)) id = first.id

  // What was picked in another list, or before a link led to another project, would look selected.
  const picked = new Map([...now.picked].map(([each, isPicked]) => [follow(each), isPicked]))
  const isKept = now.isLocal === before.isLocal && (id === old || picked.has(id))

  const files = new Map([...before.files, ...entries.map((entry) => [entry.id, entry.installed] as const)])
  return { ...now, id, picked: isKept ? picked : new Map(), files, project: id === old ? before.project : id }
}

/** What comes with the game has none of these. */
const isSameFile = (one: ProjectFile, other: ProjectFile) =>
  (['path', 'hash'] as const).some((name) => !!one[name] && one[name] === other[name]) || compareProjects(one, other)
