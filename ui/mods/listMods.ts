import type { ProjectEntry } from '../content/ProjectEntry.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { keepOrder } from '../market/useSteadyList.ts'
import type { ModGroupEntry } from './groups/modGroups.ts'

/** What the list is narrowed to. */
export type ModFilter = 'disabledOnly' | 'incompatibleOnly' | 'unusedOnly' | 'dependenciesInstallOnly' | 'hasUpdateOnly'

type Entry = ProjectEntry<ModFile>

/** Stands above what has nothing for the game of the instance. */
export type UnsupportedTitle = 'unsupported'

/** The rows of the mods page. The head of a group stays, whatever of its mods is shown. */
export function listMods(entries: (ModGroupEntry | Entry)[], collapsed: Record<string, boolean>, passes: (entry: Entry) => boolean): (ModGroupEntry | Entry)[] {
  return entries.flatMap((entry) => {
    if (!('projects' in entry)) return passes(entry) ? [entry] : []
    return collapsed[entry.name] ? [entry] : [entry, ...entry.projects.filter(passes)]
  })
}

export interface MarketMods {
  rows: (Entry | UnsupportedTitle)[]
  /** The projects in their order. */
  entries: Entry[]
  answer: string
}

/**
 * The rows for what the markets offer. What is installed may stand first, as it was when they answered. From then on, all
 * stays where it is: whoever installs one project after the other has aimed at the next one already.
 *
 * @param answer names what they have answered, for which game, and how it is shown
 * @param before what was listed last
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
