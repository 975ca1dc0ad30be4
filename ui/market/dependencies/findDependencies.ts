import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { type GameFit, narrowFit } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'
import { findProviders } from './findInstalled.ts'
import type { NeedsMarket } from './NeedsMarket.ts'
import { walkNeeds } from './walkNeeds.ts'

interface Game {
  fit: GameFit
  kind: ProjectKind
  installed: ProjectFile[]
}

/** Finds the dependencies of a version, with files that suit the game. Throws when the market does not answer about a required one. */
export async function findDependencies<Project, Version>(
  market: NeedsMarket<Project, Version>,
  { version, project }: { version: Version; project?: Project },
  { fit, kind, installed }: Game,
) {
  const { failures, ...found } = await walkNeeds(market, version, {
    fit: narrowFit(fit, market.describeVersion(version)),
    kind,
    title: project && market.describeProject(project).title,
    has: (needed) => findProviders(installed, market.name, needed).some(({ enabled }) => enabled),
  })
  if (failures.length) throw failures[0]
  return found
}
