import type { ProjectEntry } from '../content/ProjectEntry.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import type { ModGroupEntry } from './groups/modGroups.ts'

/** What the list is narrowed to. */
export type ModFilter = 'disabledOnly' | 'incompatibleOnly' | 'unusedOnly' | 'dependenciesInstallOnly' | 'hasUpdateOnly'

type Entry = ProjectEntry<ModFile>

/** Stands above what has nothing for the game of the instance. */
export type UnsupportedTitle = 'unsupported'

/** The rows of the mods page. The head of a group stays, whatever of its mods is shown. */
export function listMods(
  entries: (ModGroupEntry | Entry)[],
  collapsed: Record<string, boolean>,
  passes: (entry: Entry) => boolean,
): (ModGroupEntry | Entry)[] {
  return entries.flatMap((entry) => {
    if (!('projects' in entry)) return passes(entry) ? [entry] : []
    return collapsed[entry.name] ? [entry] : [entry, ...entry.projects.filter(passes)]
  })
}

/** The rows for what the markets offer. */
export function listMarketMods(entries: Entry[], installedFirst: boolean): (Entry | UnsupportedTitle)[] {
  const first = installedFirst ? entries.filter(({ installed }) => installed.length) : []
  const others = installedFirst ? entries.filter(({ installed }) => !installed.length) : entries
  const unsupported = others.filter((entry) => entry.unsupported)
  return [...first, ...others.filter((entry) => !entry.unsupported), ...(unsupported.length ? (['unsupported', ...unsupported] as const) : [])]
}
