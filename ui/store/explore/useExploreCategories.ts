import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { useModrinthSortOptions } from '../../market/search/sortOptions.ts'
import { listCategoriesOf, useCurseforgeCategories } from '../../market/useCurseforgeCategories.ts'
import { useModrinthTags } from '../../market/useModrinthTags.ts'
import type { StoreTexts } from '../StoreItem.ts'
import type { StoreFilters } from '../useStoreFilters.ts'
import type { ExploreCategoryGroup } from './ExploreCategoryGroup.ts'

const capitalize = (name: string) => name[0]!.toUpperCase() + name.slice(1)

const toggle = (list: string[], item: string) => (list.includes(item) ? list.filter((each) => each !== item) : [...list, item])

export function useExploreCategories(filters: StoreFilters, { translateModrinth, translateCurseforge }: StoreTexts) {
  const { t } = useI18n()
  const sorts = useModrinthSortOptions()
  const { gameVersions, modLoaders, categories, refreshing, error } = useModrinthTags()
  const { categories: curseforgeTags } = useCurseforgeCategories()
  const curseforgeCategories = computed(() => listCategoriesOf('modpacks', curseforgeTags.value))

  const groups = computed(() => {
    const all: ExploreCategoryGroup[] = [
      { id: 'sortBy', text: t('modrinth.sort.title'), type: 'buttons', categories: sorts.value.map(({ value, ...option }) => ({ id: value, ...option })) },
      {
        id: 'gameVersions',
        text: t('modrinth.gameVersions.name'),
        type: 'menu',
        categories: gameVersions.value.map(({ version }) => ({ id: version, text: version })),
      },
      {
        id: 'modloaders',
        text: t('modrinth.modLoaders.name'),
        type: 'checkbox',
        categories: modLoaders.value
          .filter((loader) => loader.supported_project_types.includes('modpack'))
          .map(({ name, icon }) => ({ id: name, text: capitalize(name), iconHTML: icon })),
      },
      {
        id: 'modrinthCategories',
        text: `${t('modrinth.categories.categories')} (Modrinth)`,
        type: 'checkbox',
        categories: categories.value
          .filter((category) => category.project_type === 'modpack')
          .map(({ name, icon }) => ({ id: name, text: translateModrinth(name), iconHTML: icon })),
      },
      {
        id: 'curseforgeCategories',
        text: `${t('curseforge.category')} (Curseforge)`,
        type: 'checkbox',
        categories: curseforgeCategories.value.map(({ id, name, iconUrl }) => ({ id: String(id), text: translateCurseforge(name), icon: iconUrl })),
      },
    ]
    return all.filter((group) => group.categories.length > 0)
  })

  const selected = computed(() =>
    [
      ...filters.modrinthCategories.value,
      String(filters.curseforgeCategory.value ?? ''),
      filters.gameVersion.value,
      ...filters.modLoaders.value,
      filters.sort.value,
    ].filter(Boolean),
  )

  function select({ category, group }: { category: string; group: string }) {
    const { modrinthCategories, curseforgeCategory, modLoaders, gameVersion, sort } = filters
    if (group === 'modrinthCategories') modrinthCategories.value = toggle(modrinthCategories.value, category)
    else if (group === 'modloaders') modLoaders.value = toggle(modLoaders.value, category)
    else if (group === 'gameVersions') gameVersion.value = category
    else if (group === 'sortBy') sort.value = sort.value === category ? '' : category
    else if (group === 'curseforgeCategories') {
      curseforgeCategory.value = curseforgeCategory.value === Number(category) ? undefined : Number(category)
    }
  }

  return { groups, selected, select, refreshing, error }
}
