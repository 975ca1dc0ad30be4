import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import type { ProjectEntry } from './ProjectEntry.ts'
import { sortLocalItems } from './search/sortLocalItems.ts'

type StateTitle = 'enabled' | 'disabled'

/** Lists enabled files in the order of `items`, and then disabled ones in the order that the user has chosen. */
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
