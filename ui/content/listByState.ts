import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import type { ProjectEntry } from './ProjectEntry.ts'
import { sortLocalItems } from './search/sortLocalItems.ts'

/** Stands in the list above what the game uses, and above what it does not. */
type StateTitle = 'enabled' | 'disabled'

/** What the game uses, in its own order, before what it does not use, in the order that the user has chosen. */
export function listByState<File extends ProjectFile>(items: ProjectEntry<File>[], sort: string): (ProjectEntry<File> | StateTitle)[] {
  const installed = items.filter((item) => item.installed.length)
  const enabled = installed.filter(({ disabled }) => !disabled)
  const disabled = sortLocalItems(
    sort,
    installed.filter(({ disabled }) => disabled),
  )
  return [
    ...(enabled.length ? (['enabled', ...enabled] as const) : []),
    ...(disabled.length ? (['disabled', ...disabled] as const) : []),
    ...items.filter((item) => !item.installed.length),
  ]
}
