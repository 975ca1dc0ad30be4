import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { type GameFit, narrowFit } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'
import { findServing } from './findInstalled.ts'
import type { NeedsMarket } from './NeedsMarket.ts'
import { walkNeeds } from './walkNeeds.ts'

/** The game that something is installed into. */
interface Game {
  fit: GameFit
  /** What is installed. */
  kind: ProjectKind
  /** What the game has of that kind. */
  installed: ProjectFile[]
}

/**
 * All that a version which the user has picked depends on, with what the game lacks then and cannot get. Fails when the market
 * does not tell of something that is required.
 */
export async function findDependencies<Project, Version>(
  market: NeedsMarket<Project, Version>,
  { version, project }: { version: Version; project?: Project },
  { fit, kind, installed }: Game,
) {
  const { failures, ...found } = await walkNeeds(market, version, {
    fit: narrowFit(fit, market.describeVersion(version)),
    kind,
    title: project && market.describeProject(project).title,
    has: (needed) => findServing(installed, market.name, needed).some(({ enabled }) => enabled),
  })
  if (failures.length) throw failures[0]
  return found
}
