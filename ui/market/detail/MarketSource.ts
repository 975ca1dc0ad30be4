import type { Ref } from 'vue'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { GameFit } from '../GameFit.ts'
import type { ProjectDependency, ProjectDetail, ProjectVersion } from '../panel/ProjectDetail.ts'
import type { ProjectKind } from '../projectKinds.ts'

/** What the panel wants to know of a market. */
export interface Wanted {
  /** Names the project there. */
  id: Readonly<Ref<string>>
  /** What the listed versions must suit. */
  fit: Readonly<Ref<GameFit>>
  /** The version that the user looks at. */
  selectedId: Readonly<Ref<string | undefined>>
}

type OfferedVersion = Omit<ProjectVersion, 'installed' | 'changelogLoading'>

export interface OfferedDependency extends Omit<ProjectDependency, 'installedVersion' | 'installedDifferentVersion' | 'progress'> {
  versionId: string
}

/** A project as one market tells of it, in the words that the panel knows. What has not arrived is not there. */
export interface MarketSource {
  /** The project's id, also when it was asked for by its name in addresses. */
  id: Readonly<Ref<string>>
  kind: Readonly<Ref<ProjectKind | undefined>>
  detail: Readonly<Ref<ProjectDetail | undefined>>
  error: Readonly<Ref<unknown>>
  isLoading: Readonly<Ref<boolean>>
  refresh(): unknown
  /** The versions of the game for which there is something. */
  gameVersions: Readonly<Ref<string[] | undefined>>

  versions: Readonly<Ref<OfferedVersion[] | undefined>>
  versionsError: Readonly<Ref<unknown>>
  isLoadingVersions: Readonly<Ref<boolean>>
  /** Of the selected version. */
  changelog: Readonly<Ref<string | undefined>>
  isLoadingChangelog: Readonly<Ref<boolean>>
  /** The same. */
  dependencies: Readonly<Ref<OfferedDependency[] | undefined>>
  dependenciesError: Readonly<Ref<unknown>>
  isLoadingDependencies: Readonly<Ref<boolean>>

  /** Installs a listed version with all that it needs. */
  install(versionId: string, oldFiles: ProjectFile[]): Promise<unknown>
  /** Installs one of the dependencies. */
  installDependency(projectId: string): Promise<unknown>
}

/** What a file is to a market: its project and its version, by their ids there. */
export function identifyFile({ modrinth, curseforge }: ProjectFile, market: 'modrinth' | 'curseforge') {
  const [project, version] = market === 'modrinth' ? [modrinth?.projectId, modrinth?.versionId] : [curseforge?.projectId, curseforge?.fileId]
  return { project: project?.toString(), version: version?.toString() }
}
