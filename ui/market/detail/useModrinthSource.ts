/*
 * Provides a Modrinth project as a `MarketSource`, the counterpart of the source for CurseForge.
 * The project and its versions are fetched by id or slug, and the selected version drives the
 * fetches of its changelog and dependencies. Modrinth's texts are Markdown and are rendered to
 * HTML here. Installing hands the loaded versions and dependencies to the injected installer.
 */
import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { kFetchCacheConfig, useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { modrinthClient } from '../clients.ts'
import { createModrinthNeeds } from '../dependencies/modrinthDependencies.ts'
import { useDependencies } from '../dependencies/useDependencies.ts'
import { kModrinthInstaller } from '../installing/installers.ts'
import { useModrinthProject, useModrinthProjectVersions } from '../projects.ts'
import { useMarkdown } from '../text/useMarkdown.ts'
import { useModrinthCategoryI18n, useModrinthTags } from '../useModrinthTags.ts'
import { describeModrinthProject } from './describeModrinthProject.ts'
import { listDependencies } from './listDependencies.ts'
import type { MarketSource, Wanted } from './MarketSource.ts'

/**
 * Call it during a component's setup, because `useI18n` and the injections depend on the current
 * component.
 */
export function useModrinthSource({ id, fit, selectedId }: Wanted): MarketSource {
  const { t } = useI18n()
  const translateCategory = useModrinthCategoryI18n()
  const { render } = useMarkdown()
  const config = injection(kFetchCacheConfig)
  const installer = injection(kModrinthInstaller)
  const { categories } = useModrinthTags()

  const { project, error, isValidating, refresh } = useModrinthProject(id)
  // The text comes with the project, so it needs no fetch or error of its own. A project without a
  // body gets an empty text.
  const description = computed(() => (project.value?.body ? render(project.value.body) : ''))

  const versions = useCachedFetch(useModrinthProjectVersions(id, fit))
  // Undefined while the versions load, or if the selected one does not suit `fit` and is missing
  // from the list. The changelog then has no key, and no dependencies are listed.
  const selected = computed(() => versions.data.value?.find((version) => version.id === selectedId.value))
  // Request the changelog alone: Modrinth's lists of versions come without changelogs, which can take megabytes.
  const changelog = useCachedFetch({
    key: () => selected.value && `/modrinth/version/${selected.value.id}/changelog`,
    // A version without a changelog yields an empty string, so the fetch still has a result. The
    // source's `changelog` is undefined in that case, as it is before loading.
    fetcher: async (signal) => (await modrinthClient.getProjectVersion(selected.value!.id, signal)).changelog ?? '',
  })
  // Game version, loaders, kind and installed files for this lookup come from the installer, not
  // from the `fit` passed in.
  const dependencies = useDependencies(createModrinthNeeds(config), selected, project, installer)

  // The requested id may be a slug. It stands in until the project is loaded, and then the
  // project's real id replaces it, so users of `id` have to expect one change.
  return {
    id: computed(() => project.value?.id ?? id.value),
    kind: computed(() => project.value?.project_type),
    detail: computed(
      () => project.value && { ...describeModrinthProject(project.value, { t, translateCategory, tags: categories.value }), htmlContent: description.value },
    ),
    error,
    isLoading: isValidating,
    // The description needs no request here, since it is computed from the project that `refresh`
    // loads again.
    refresh: () => Promise.all([refresh(), ...[versions, changelog, dependencies].map((each) => each.mutate())]),
    gameVersions: computed(() => project.value?.game_versions),

    versions: computed(() =>
      versions.data.value?.map((version) => ({
        id: version.id,
        name: version.name,
        version: version.version_number,
        type: version.version_type,
        downloadCount: version.downloads,
        loaders: version.loaders,
        minecraftVersion: version.game_versions.join(', '),
        createdDate: version.date_published,
      })),
    ),
    versionsError: versions.error,
    isLoadingVersions: versions.isValidating,
    changelog: computed(() => (changelog.data.value ? render(changelog.data.value) : undefined)),
    isLoadingChangelog: changelog.isValidating,
    dependencies: computed(
      () =>
        selected.value &&
        listDependencies(dependencies.data.value, ({ icon_url: icon, description }, version) => ({
          icon: icon ?? '',
          versionId: version?.id ?? '',
          version: version?.name ?? '',
          description: version ? (version.files[0]?.filename ?? '') : description,
        })),
    ),
    dependenciesError: dependencies.error,
    isLoadingDependencies: dependencies.isValidating,

    async install(versionId, oldFiles) {
      // The id is resolved against the versions loaded for the current `fit`. If it is not among
      // them, the call ends without installing or failing.
      const version = versions.data.value?.find((each) => each.id === versionId)
      if (version) await installer.installWithDependencies({ version, project: project.value }, { oldFiles })
    },
    async installDependency(projectId) {
      const needed = dependencies.data.value?.dependencies.find((each) => each.id === projectId)
      // The dependency found already carries its project and the version chosen for it, so it is
      // passed on as it is, and no version has to be picked again.
      if (needed) await installer.installWithDependencies(needed, { isAlone: true })
    },
  }
}
