import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { type GameFit, narrowFit } from '../GameFit.ts'
import { findInstalled } from './findInstalled.ts'
import type { NeedsMarket } from './NeedsMarket.ts'
import { type Dependency, walkNeeds } from './walkNeeds.ts'

/** All that a version which the user has picked depends on. Fails when something is required that the game neither uses nor can get. */
export async function findDependencies<Project, Version>(
  market: NeedsMarket<Project, Version>,
  { version, project }: { version: Version; project?: Project },
  fit: GameFit,
  installed: ProjectFile[],
): Promise<Dependency<Project, Version>[]> {
  const { dependencies, failures } = await walkNeeds(market, version, {
    fit: narrowFit(fit, market.describeVersion(version)),
    title: project && market.describeProject(project).title,
    has: (needed) => findInstalled(installed, market.name, needed).some(({ enabled }) => enabled),
  })
  if (failures.length) throw failures[0]
  return dependencies
}
