import type { MarketName } from '#shared/market/MarketType'
import type { GameFit, Suitability } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'

/** A project that a version of another project depends on, and that comes as a file of its own. */
export interface Need {
  projectId: string
  isRequired: boolean
  /** Id of a version. Set when the dependency is on exactly this version of the project. */
  versionId?: string
}

export interface ProjectNames {
  title: string
  /** Name of the project in URLs. */
  slug: string
}

/** The requests to a market that `walkNeeds` makes to find dependencies. */
export interface NeedsMarket<Project, Version> {
  name: MarketName
  describeVersion(version: Version): Suitability & { id: string; projectId: string; title: string; needs: Need[] }
  describeProject(project: Project): ProjectNames & { kind?: ProjectKind }
  getProject(id: string): Promise<Project>
  /** Returns the versions of a project that suit a game, newest first. */
  getVersions(projectId: string, fit: GameFit): Promise<Version[]>
  /** Returns one version, or undefined if its author has withdrawn it. Missing for markets whose dependencies name no version. */
  getVersion?(id: string): Promise<Version | undefined>
}
