import type { ProjectEntry } from '../content/ProjectEntry.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { keepOrder } from '../market/useSteadyList.ts'
import type { ModGroupEntry } from './groups/modGroups.ts'

export type ModFilter = 'disabledOnly' | 'incompatibleOnly' | 'unusedOnly' | 'dependenciesInstallOnly' | 'hasUpdateOnly'

type Entry = ProjectEntry<ModFile>

/** Title above the projects without a file for the instance's game. */
export type UnsupportedTitle = 'unsupported'

/** Rows of the installed mods that pass the filter. The row of a group is also shown if the filter hides all its mods. */
export function listMods(entries: (ModGroupEntry | Entry)[], collapsed: Record<string, boolean>, passes: (entry: Entry) => boolean): (ModGroupEntry | Entry)[] {
  return entries.flatMap((entry) => {
    if (!('projects' in entry)) return passes(entry) ? [entry] : []
    return collapsed[entry.name] ? [entry] : [entry, ...entry.projects.filter(passes)]
  })
}

export interface MarketMods {
  rows: (Entry | UnsupportedTitle)[]
  /** The projects of the rows, in the order before those without a suitable file were moved to the end. */
  entries: Entry[]
  answer: string
}

/**
 * Rows of the markets' results. Mods that were installed when the results arrived may be first. Afterwards no row moves, as the
 * user may be about to click the next one.
 * @param answer identifies the search, the instance and the view
 * @param before the previous rows
 */
export function listMarketMods(entries: Entry[], installedFirst: boolean, answer: string, before?: MarketMods): MarketMods {
  const isFirst = ({ installed }: Entry) => installedFirst && installed.length > 0
  const isContinued = before?.answer === answer && before.entries.length > 0
  const sorted = isContinued ? keepOrder(before.entries, entries) : [...entries.filter(isFirst), ...entries.filter((entry) => !isFirst(entry))]
  const unsupported = sorted.filter((entry) => entry.unsupported && !isFirst(entry))
  return {
    rows: [...sorted.filter((entry) => !unsupported.includes(entry)), ...(unsupported.length ? (['unsupported', ...unsupported] as const) : [])],
    entries: sorted,
    answer,
  }
}
