import type { Companion, Dependency } from '../dependencies/walkNeeds.ts'
import { getPageOf } from '../projectKinds.ts'
import type { OfferedDependency } from './MarketSource.ts'

interface Found<Project, Version> {
  dependencies: Dependency<Project, Version>[]
  companions: Companion<Project>[]
}

/** Lists the dependencies of a version for the project's panel: first those of the same kind, then projects of other kinds. */
export function listDependencies<Project, Version>(
  found: Found<Project, Version> | undefined,
  describe: (project: Project, version?: Version) => Pick<OfferedDependency, 'icon' | 'versionId' | 'version' | 'description'>,
): OfferedDependency[] | undefined {
  const name = ({ id, title, isRequired, parent = '' }: Companion<Project> | Dependency<Project, Version>) =>
    ({ id, title, type: isRequired ? 'required' : 'optional', parent }) as const
  return (
    found && [
      ...found.dependencies.map((each) => ({ ...name(each), ...describe(each.project, each.version) })),
      ...found.companions.map((each) => ({ ...name(each), ...describe(each.project), page: getPageOf(each.kind) })),
    ]
  )
}
