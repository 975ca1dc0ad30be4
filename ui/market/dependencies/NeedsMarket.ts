import type { GameFit, Suitability } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'

/** A project that a version names, and that can be installed beside it. */
export interface Need {
  projectId: string
  isRequired: boolean
  /** Set when it names one version of the project. */
  versionId?: string
}

export interface ProjectNames {
  title: string
  /** Its name in addresses. */
  slug: string
}

/** All that the walk through a mod's needs asks of a market. What follows from the answers is up to the walk. */
export interface NeedsMarket<Project, Version> {
  name: 'modrinth' | 'curseforge'
  describeVersion(version: Version): Suitability & { id: string; projectId: string; title: string; needs: Need[] }
  describeProject(project: Project): ProjectNames & { kind?: ProjectKind }
  getProject(id: string): Promise<Project>
  /** Those that suit a game, the newest first. */
  getVersions(projectId: string, fit: GameFit): Promise<Version[]>
  /** Nothing when it has been withdrawn. Set where needs can name a version. */
  getVersion?(id: string): Promise<Version | undefined>
}
