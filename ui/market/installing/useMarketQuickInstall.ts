import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import type { GameFit } from '../GameFit.ts'
import { useCachedModrinthProject, useCurseforgeProject, useCurseforgeProjectFiles, useModrinthProjectVersions } from '../projects.ts'
import type { CurseforgeInstaller, ModrinthInstaller } from './installers.ts'

interface QuickInstallOptions<File extends ProjectFile> {
  curseforge: CurseforgeInstaller
  modrinth?: ModrinthInstaller
  installLocalFile?(file: File): Promise<unknown>
}

/** Installs the newest suitable version of a project with its dependencies, or shows why that is not possible. */
export function useMarketQuickInstall<File extends ProjectFile>({ curseforge, modrinth, installLocalFile }: QuickInstallOptions<File>) {
  const config = injection(kFetchCacheConfig)
  const watchAction = useFailureNotice()
  const needVersion = <Version>([newest]: Version[], { minecraft }: GameFit): Version => {
    if (!newest) throw new ExplainedFailure('mod.noFittingVersion', { minecraft })
    return newest
  }

  async function installFromModrinth(projectId: string, installer: ModrinthInstaller, oldFiles: File[]) {
    const fit = installer.fit.value
    const [project, versions] = await Promise.all([
      getCached(useCachedModrinthProject(projectId), config),
      getCached(useModrinthProjectVersions(projectId, fit), config),
    ])
    await installer.installWithDependencies({ version: needVersion(versions, fit), project }, { oldFiles })
  }

  async function installFromCurseforge(projectId: number, oldFiles: File[]) {
    const fit = curseforge.fit.value
    const [project, files] = await Promise.all([
      getCached(useCurseforgeProject(projectId), config),
      getCached(useCurseforgeProjectFiles(projectId, fit), config),
    ])
    await curseforge.installWithDependencies({ version: needVersion(files, fit), project }, { oldFiles })
  }

  function install({ modrinthProjectId, curseforgeProjectId, installed, files }: ProjectEntry<File>): Promise<unknown> {
    if (modrinthProjectId && modrinth) return installFromModrinth(modrinthProjectId, modrinth, installed)
    if (curseforgeProjectId) return installFromCurseforge(curseforgeProjectId, installed)
    if (files[0] && installLocalFile) return installLocalFile(files[0])
    return Promise.reject(new ExplainedFailure('errors.NotFoundError', {}))
  }
  return (item: ProjectEntry<File>) => watchAction(item.title, install(item))
}
