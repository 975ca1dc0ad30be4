/*
 * Provides a CurseForge project as a `MarketSource`, so that the panel need not know the market.
 * The project, its description and its files are fetched by the project's id; the selected id then
 * picks one of the loaded files, which in turn drives the fetches of the changelog and the
 * dependencies. Installing goes through the injected installer, using the files and dependencies
 * already loaded here.
 */
import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { kFetchCacheConfig, useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useMarketKeys } from '../../shell/models/useMarketKeys.ts'
import { useDateString } from '../../shell/util/dates.ts'
import { createCurseforgeNeeds } from '../dependencies/curseforgeDependencies.ts'
import { useDependencies } from '../dependencies/useDependencies.ts'
import { kCurseforgeInstaller } from '../installing/installers.ts'
import { getCurseforgeFileGameVersions, getCurseforgeFileLoaders } from '../loaders.ts'
import type { ProjectVersion } from '../panel/ProjectDetail.ts'
import { getCurseforgeKind } from '../projectKinds.ts'
import { useCurseforgeProject, useCurseforgeProjectFiles } from '../projects.ts'
import { useCurseforgeCategoryI18n } from '../useCurseforgeCategories.ts'
import { getCurseforgeChangelogSWR, getCurseforgeDescriptionSWR } from './curseforgeTexts.ts'
import { describeCurseforgeMod } from './describeCurseforgeMod.ts'
import { listDependencies } from './listDependencies.ts'
import type { MarketSource, Wanted } from './MarketSource.ts'

/**
 * CurseForge's numbers for release types. Files with another number are listed as releases.
 */
const TYPES = { 1: 'release', 2: 'beta', 3: 'alpha' } as Record<number, ProjectVersion['type']>

/**
 * Has to be called during a component's setup, as it uses `useI18n` and injections.
 */
export function useCurseforgeSource({ id, fit, selectedId }: Wanted): MarketSource {
  const { t } = useI18n()
  const { getDateString: write } = useDateString()
  const translateCategory = useCurseforgeCategoryI18n()
  const config = injection(kFetchCacheConfig)
  const installer = injection(kCurseforgeInstaller)
  const { hasCurseforge } = useMarketKeys()
  /** Id of the project; undefined without an API key for CurseForge. */
  const modId = computed(() => (hasCurseforge.value ? Number(id.value) : undefined))

  const { data: project, error, isValidating, mutate } = useCachedFetch(useCurseforgeProject(modId))
  // If this fetch fails, `detail` gets an empty text instead of undefined, so the rest of the
  // project can still be shown and the text no longer counts as loading.
  const description = useCachedFetch(getCurseforgeDescriptionSWR(modId))

  const files = useCachedFetch(useCurseforgeProjectFiles(modId, fit))
  // Ids are numbers at CurseForge but strings in the panel, hence the conversion. The result is
  // undefined until the files are loaded, and also if the selected version is not among them.
  const selected = computed(() => files.data.value?.find((file) => String(file.id) === selectedId.value))
  // Both ids are passed as getters, so that the key follows the selection. There is no key, and so
  // no request, until a file is selected.
  const changelog = useCachedFetch(
    getCurseforgeChangelogSWR(
      () => Number(id.value),
      () => selected.value?.id,
    ),
  )
  // The installer also serves as the options here: its fit, kind and installed files decide which
  // dependencies are found. The list of files above follows the `fit` that the caller passed
  // instead.
  const dependencies = useDependencies(createCurseforgeNeeds(config), selected, project, installer)

  return {
    id,
    kind: computed(() => getCurseforgeKind(project.value?.classId)),
    detail: computed(
      () =>
        project.value && {
          ...describeCurseforgeMod(project.value, { t, translateCategory, write }),
          htmlContent: description.data.value ?? (description.error.value ? '' : undefined),
        },
    ),
    error,
    isLoading: isValidating,
    // Starts all requests at once and settles when the last one has succeeded or the first one has
    // failed.
    refresh: () => Promise.all([mutate(), ...[description, files, changelog, dependencies].map((each) => each.mutate())]),
    gameVersions: computed(() => project.value && [...new Set(project.value.latestFilesIndexes.map(({ gameVersion }) => gameVersion))]),

    versions: computed(() =>
      files.data.value?.map((file) => ({
        id: String(file.id),
        name: file.displayName,
        version: file.fileName,
        type: TYPES[file.releaseType] ?? 'release',
        downloadCount: file.downloadCount,
        loaders: getCurseforgeFileLoaders(file),
        minecraftVersion: getCurseforgeFileGameVersions(file).join(', '),
        createdDate: file.fileDate,
      })),
    ),
    versionsError: files.error,
    isLoadingVersions: files.isValidating,
    changelog: changelog.data,
    isLoadingChangelog: changelog.isValidating,
    dependencies: computed(
      () =>
        selected.value &&
        listDependencies(dependencies.data.value, ({ logo, summary }, file) => ({
          icon: logo?.url ?? '',
          versionId: String(file?.id ?? ''),
          version: file?.displayName ?? '',
          description: file?.fileName ?? summary,
        })),
    ),
    dependenciesError: dependencies.error,
    isLoadingDependencies: dependencies.isValidating,

    async install(fileId, oldFiles) {
      // Only files in the loaded list can be installed. For another id, such as the path of an
      // installed file that `listVersions` added, nothing happens.
      const file = files.data.value?.find((each) => String(each.id) === fileId)
      if (file) await installer.installWithDependencies({ version: file, project: project.value }, { oldFiles })
    },
    async installDependency(projectId) {
      // Searches only dependencies of the project's own kind. Companions have no chosen version to
      // install, so their ids are ignored.
      const needed = dependencies.data.value?.dependencies.find((each) => each.id === projectId)
      if (needed) await installer.installWithDependencies(needed, { isAlone: true })
    },
  }
}
