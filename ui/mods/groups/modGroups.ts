import type { ModGroup } from '#shared/instances/ModGroup'
import { getPathWhenOn } from '#shared/instances/switchedMods'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import { sortLocalItems } from '../../content/search/sortLocalItems.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'

/** The groups into which the user has sorted an instance's mods, by name. */
export type ModGroups = Record<string, ModGroup>
/** Groups that the user has saved for all instances: the ids of the mods in each group, by the group's name. */
type GroupRules = Record<string, string[]>

export interface ModGroupEntry {
  name: string
  projects: ProjectEntry<ModFile>[]
  /** Latest modification time of the group's files, in ms. The list can be sorted by it. */
  mtime: number
}

/** Returns the name under which a group contains a mod's file: that of the enabled file, as disabling a mod renames it. */
export const getGroupedName = getPathWhenOn

const getFile = ({ installed }: ProjectEntry<ModFile>) => installed.at(0)
const getEntryName = (entry: ProjectEntry<ModFile>) => getGroupedName(getFile(entry)?.fileName ?? '')

/** The name of the group of each mod file. If a file is in several groups, the last one counts. */
export const getGroupOfFiles = (groups: ModGroups) =>
  new Map(Object.entries(groups).flatMap(([name, { files }]) => files.map((file) => [getGroupedName(file), name] as const)))

/** Lists the groups with their mods, and then the mods without a group. A sort order mixes both. */
export function listGroups(
  items: ProjectEntry<ModFile>[],
  groupOfFiles: ReadonlyMap<string, string>,
  sortBy: string,
): (ModGroupEntry | ProjectEntry<ModFile>)[] {
  const entries = new Map<string, ModGroupEntry>()
  const others: ProjectEntry<ModFile>[] = []
  for (const item of items) {
    const name = groupOfFiles.get(getEntryName(item))
    if (name === undefined) {
      others.push(item)
      continue
    }
    const entry = entries.get(name) ?? { name, projects: [], mtime: 0 }
    entries.set(name, entry)
    entry.projects.push(item)
    entry.mtime = Math.max(entry.mtime, getFile(item)!.mtime)
  }
  for (const { projects } of entries.values()) sortLocalItems(sortBy, projects)
  return sortLocalItems(sortBy, [...entries.values(), ...others])
}

/** Adds a group of mods that is named after their files. The files also stay in their other groups. */
export function addGroup(groups: ModGroups, fileNames: string[]): ModGroups {
  const files = fileNames.map(getGroupedName)
  return { ...groups, [files.join(',')]: { files, color: '' } }
}

export const removeGroup = (groups: ModGroups, name: string): ModGroups => Object.fromEntries(Object.entries(groups).filter(([other]) => other !== name))

export function moveToGroup(groups: ModGroups, fileName: string, name: string): ModGroups {
  const file = getGroupedName(fileName)
  const others = withoutFiles(groups, new Set([file]))
  return { ...others, [name]: { ...others[name], files: [...others[name].files, file] } }
}

/** Adds new versions of mods to the groups of the old ones. The old files stay there, as the user may still keep them. */
export function addSuccessors(groups: ModGroups, changes: [oldName: string, newName: string][]): ModGroups {
  const groupOfFiles = getGroupOfFiles(groups)
  return changes.reduce((changed, [oldName, newName]) => {
    const name = groupOfFiles.get(getGroupedName(oldName))
    return name === undefined ? changed : moveToGroup(changed, newName, name)
  }, groups)
}

const withoutFiles = (groups: ModGroups, removed: ReadonlySet<string>): ModGroups =>
  Object.fromEntries(
    Object.entries(groups).map(([name, group]) => [name, { ...group, files: group.files.filter((file) => !removed.has(getGroupedName(file))) }]),
  )

/** Renames a group. If another one has the new name, both are merged. */
export function renameGroup(groups: ModGroups, oldName: string, newName: string): ModGroups {
  if (oldName === newName || !newName || !Object.hasOwn(groups, oldName)) return groups
  return mergeGroups(removeGroup(groups, oldName), { [newName]: groups[oldName] })
}

export function mergeGroups(groups: ModGroups, others: ModGroups): ModGroups {
  const merged = new Map(Object.entries(groups))
  for (const [name, { color, files }] of Object.entries(others)) {
    const existing = merged.get(name)
    merged.set(name, { color: existing?.color || color, files: [...new Set([...(existing?.files ?? []), ...files])] })
  }
  return Object.fromEntries(merged)
}

export function collectRules(rules: GroupRules, groupOfFiles: ReadonlyMap<string, string>, items: ProjectEntry<ModFile>[]): GroupRules {
  const collected = new Map(Object.entries(rules).map(([name, ids]) => [name, new Set(ids)]))
  for (const item of items) {
    const name = groupOfFiles.get(getEntryName(item))
    if (name === undefined) continue
    const ids = collected.get(name) ?? new Set()
    collected.set(name, ids.add(getFile(item)!.modId))
  }
  return Object.fromEntries([...collected].map(([name, ids]) => [name, [...ids]]))
}

/**
 * Puts an instance's mods into the groups that the user has saved for all instances. Mods that are in none of these leave their
 * group. If that holds for all mods, nothing changes: the groups were saved for other mods.
 */
export function applyRules(groups: ModGroups, rules: GroupRules, items: ProjectEntry<ModFile>[]): ModGroups {
  const groupOfIds = new Map(Object.entries(rules).flatMap(([name, ids]) => ids.map((id) => [id, name] as const)))
  const getRule = (item: ProjectEntry<ModFile>) => groupOfIds.get(getFile(item)?.modId ?? '')
  if (items.every((item) => getRule(item) === undefined)) return groups
  const free = new Set(items.filter((item) => getRule(item) === undefined).map(getEntryName))
  const added = items.flatMap<ModGroups>((item) => {
    const name = getRule(item)
    return name === undefined ? [] : { [name]: { color: '', files: [getEntryName(item)] } }
  })
  return added.reduce(mergeGroups, withoutFiles(groups, free))
}
