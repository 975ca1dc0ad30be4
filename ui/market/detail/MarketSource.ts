import type { Ref } from 'vue'
import type { MarketName } from '#shared/market/MarketType'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { GameFit } from '../GameFit.ts'
import type { ProjectDependency, ProjectDetail, ProjectVersion } from '../panel/ProjectDetail.ts'
import type { ProjectKind } from '../projectKinds.ts'

export interface Wanted {
  /** Id or slug of the project at the market. */
  id: Readonly<Ref<string>>
  /** Game version and mod loaders that the listed versions have to suit. */
  fit: Readonly<Ref<GameFit>>
  /** Id of the version that the user has selected. */
  selectedId: Readonly<Ref<string | undefined>>
}

type OfferedVersion = Omit<ProjectVersion, 'installed' | 'changelogLoading'>

export interface OfferedDependency extends Omit<ProjectDependency, 'installedVersion' | 'installedDifferentVersion' | 'progress'> {
  versionId: string
}

/** The data of a project at one market. Undefined until they are loaded. */
export interface MarketSource {
  /** Id of the project, even if it was requested by its slug. */
  id: Readonly<Ref<string>>
  kind: Readonly<Ref<ProjectKind | undefined>>
  detail: Readonly<Ref<ProjectDetail | undefined>>
  error: Readonly<Ref<unknown>>
  isLoading: Readonly<Ref<boolean>>
  refresh(): unknown
  gameVersions: Readonly<Ref<string[] | undefined>>

  versions: Readonly<Ref<OfferedVersion[] | undefined>>
  versionsError: Readonly<Ref<unknown>>
  isLoadingVersions: Readonly<Ref<boolean>>
  /** Changelog of the selected version. */
  changelog: Readonly<Ref<string | undefined>>
  isLoadingChangelog: Readonly<Ref<boolean>>
  /** Dependencies of the selected version. */
  dependencies: Readonly<Ref<OfferedDependency[] | undefined>>
  dependenciesError: Readonly<Ref<unknown>>
  isLoadingDependencies: Readonly<Ref<boolean>>

  /** Installs a listed version with its dependencies. */
  install(versionId: string, oldFiles: ProjectFile[]): Promise<unknown>
  installDependency(projectId: string): Promise<unknown>
}

export function identifyFile({ modrinth, curseforge }: ProjectFile, market: MarketName) {
  const [project, version] = market === 'modrinth' ? [modrinth?.projectId, modrinth?.versionId] : [curseforge?.projectId, curseforge?.fileId]
  return { project: project?.toString(), version: version?.toString() }
}
