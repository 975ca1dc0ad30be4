import type { Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ProjectFile } from '../../content/ProjectFile.ts'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import { getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/injection.ts'
import { useCurseforgeFileDependencies } from '../dependencies/curseforgeDependencies.ts'
import { useModrinthVersionDependencies } from '../dependencies/modrinthDependencies.ts'
import { getCurseforgeFileLoaders, getCurseforgeFileLoaderTypes, getLoaderTypes } from '../loaders.ts'
import { useCachedModrinthProject, useCurseforgeProject, useCurseforgeProjectFiles, useModrinthProjectVersions } from '../projects.ts'
import type { CurseforgeInstaller, ModrinthInstaller } from './installers.ts'

interface QuickInstallOptions<File extends ProjectFile> {
  runtime: Ref<RuntimeVersions>
  /** The mod loaders of which one must run it; none when it needs no loader. */
  loaders: Ref<string[]>
  curseforge: CurseforgeInstaller
  modrinth?: ModrinthInstaller
  installLocalFile?(file: File): Promise<unknown>
}

/** Installs the newest fitting version of a project with all that it needs, or tells why it cannot. */
export function useMarketQuickInstall<File extends ProjectFile>(options: QuickInstallOptions<File>) {
  const { runtime, loaders, curseforge, modrinth, installLocalFile } = options
  const config = injection(kFetchCacheConfig)
  const watchAction = useFailureNotice()
  const { t } = useI18n()

  async function installFromModrinth(projectId: string, installer: ModrinthInstaller, oldFiles: File[]) {
    const [{ icon_url: icon }, versions] = await Promise.all([
      getCached(useCachedModrinthProject(projectId), config),
      getCached(useModrinthProjectVersions(projectId, undefined, loaders.value, [runtime.value.minecraft]), config),
    ])
    const version = versions[0]
    if (!version) throw new Error(t('mod.noFittingVersion', { minecraft: runtime.value.minecraft }))
    const dependencies = await getCached(useModrinthVersionDependencies(version, config), config)
    await installer.installWithDependencies({ id: version.id, loaders: version.loaders, icon: icon ?? undefined, oldFiles, dependencies })
  }

  async function installFromCurseforge(projectId: number, oldFiles: File[]) {
    const { minecraft } = runtime.value
    const types = loaders.value.length ? getLoaderTypes(loaders.value) : []
    // CurseForge filters by one loader at most.
    const [{ logo }, { data: files }] = await Promise.all([
      getCached(useCurseforgeProject(projectId), config),
      getCached(useCurseforgeProjectFiles(projectId, minecraft, types.length === 1 ? types[0] : undefined), config),
    ])
    const file = files.find((candidate) => {
      const runsOn = getCurseforgeFileLoaderTypes(candidate)
      return !types.length || !runsOn.size || types.some((type) => runsOn.has(type))
    })
    if (!file) throw new Error(t('mod.noFittingVersion', { minecraft }))
    const [loaderType = 0] = getCurseforgeFileLoaderTypes(file)
    const dependencies = await getCached(useCurseforgeFileDependencies(file, minecraft, loaderType, config), config)
    await curseforge.installWithDependencies({ id: file.id, loaders: getCurseforgeFileLoaders(file), icon: logo?.url, oldFiles, dependencies })
  }

  function install({ modrinthProjectId, curseforgeProjectId, installed, files }: ProjectEntry<File>): Promise<unknown> {
    if (modrinthProjectId && modrinth) return installFromModrinth(modrinthProjectId, modrinth, installed)
    if (curseforgeProjectId) return installFromCurseforge(curseforgeProjectId, installed)
    if (files[0] && installLocalFile) return installLocalFile(files[0])
    return Promise.reject(new Error(t('errors.NotFoundError')))
  }
  return (item: ProjectEntry<File>) => watchAction(item.title, install(item))
}
