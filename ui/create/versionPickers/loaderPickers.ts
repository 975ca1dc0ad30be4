/*
 * Connects each loader that can be chosen with its texts and with a function that supplies its
 * version list for the selected game. These functions return one common shape, so a menu can treat
 * the loaders alike. Fabric and Quilt combine two fetched lists in useLoaderList, while the others
 * turn a single cached source into menu items through useList. Those that call useI18n have to run
 * during a component's setup.
 */
import { computed, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { compareNewestFirst, compareNewestOptifineFirst } from '#shared/versions/versionOrder'
import {
  optifineVersions,
  useFabricGameVersions,
  useFabricLoaderVersions,
  useForgeVersions,
  useLabyModManifest,
  useNeoForgedVersions,
  useQuiltGameVersions,
  useQuiltLoaderVersions,
} from '../../instance/versionLists/versionLists.ts'
import { useCachedFetch, type CachedFetch } from '../../shell/cache/fetchCache.ts'
import type { LoaderName } from '../useRuntimeSelection.ts'
import { useLoaderList } from './useLoaderList.ts'
import type { VersionMenuItem } from './VersionMenuItem.ts'

interface LoaderVersions {
  items: Readonly<Ref<VersionMenuItem[]>>
  error: Readonly<Ref<unknown>>
  refreshing: Readonly<Ref<boolean>>
  refresh(): void
  /** Whether unstable versions of the loader are listed. Missing if the user cannot choose that. */
  snapshot?: Ref<boolean>
}

interface LoaderPicker {
  title: string
  /** Name of the loader in `BuiltinImages` and `HOME_PAGES`. */
  name: 'forge' | 'neoForged' | 'fabric' | 'quilt' | 'optifine' | 'labyMod'
  /** Group of the translations with the texts about the loader. */
  texts: string
  /**
   * The game version comes as a getter, so that a list can follow a later choice without another
   * call of this function.
   */
  useVersions(minecraft: () => string): LoaderVersions
}

/** The loaders that the user can choose for an instance, in the order in which they are listed. */
export const LOADER_PICKERS: Record<LoaderName, LoaderPicker> = {
  neoForged: { title: 'NeoForge', name: 'neoForged', texts: 'neoForgedVersion', useVersions: useNeoForgedList },
  forge: { title: 'Forge', name: 'forge', texts: 'forgeVersion', useVersions: useForgeList },
  fabricLoader: {
    ...{ title: 'Fabric', name: 'fabric', texts: 'fabricVersion' },
    useVersions: (minecraft) => useLoaderList(useFabricGameVersions, useFabricLoaderVersions, minecraft),
  },
  quiltLoader: {
    ...{ title: 'Quilt', name: 'quilt', texts: 'quiltVersion' },
    // Quilt's list does not tell which versions are stable.
    useVersions: (minecraft) => ({ ...useLoaderList(useQuiltGameVersions, useQuiltLoaderVersions, minecraft), snapshot: undefined }),
  },
  optifine: { title: 'Optifine', name: 'optifine', texts: 'optifineVersion', useVersions: useOptifineList },
  labyMod: { title: 'LabyMod', name: 'labyMod', texts: 'labyMod', useVersions: useLabyModList },
}

/**
 * Items are empty until the source has data. toItems runs inside the computed value, so whatever
 * reactive state it reads, such as the game version or the language, also updates the list without
 * a new call.
 */
function useList<Data>(source: CachedFetch<Data>, toItems: (data: Data) => VersionMenuItem[]): LoaderVersions {
  const { data, error, isValidating, mutate } = useCachedFetch(source)
  return { items: computed(() => (data.value ? toItems(data.value) : [])), error, refreshing: isValidating, refresh: () => void mutate() }
}

function useForgeList(minecraft: () => string) {
  const { t } = useI18n()
  // Keyed by the type that the Forge list gives each version. Spreading undefined adds nothing, so
  // buggy and common versions are listed without a tag.
  const tags = computed(() => ({
    recommended: { tag: t('forgeVersion.recommended'), tagColor: 'primary' },
    latest: { tag: t('forgeVersion.latest') },
    buggy: undefined,
    common: undefined,
  }))
  // toSorted works on a copy. Sorting in place would reorder the cached data from within a
  // computed value.
  return useList(useForgeVersions(minecraft), (versions) =>
    versions.toSorted((one, other) => compareNewestFirst(one.version, other.version)).map(({ version, type }) => ({ name: version, ...tags.value[type] })),
  )
}

function useNeoForgedList(minecraft: () => string) {
  const { t } = useI18n()
  // The tag depends on the sorted order: only index 0, the newest version, gets it.
  return useList(useNeoForgedVersions(minecraft), (versions) =>
    versions.toSorted(compareNewestFirst).map((name, index) => (index === 0 ? { name, tag: t('forgeVersion.latest') } : { name })),
  )
}

function useOptifineList(minecraft: () => string) {
  // One source covers all games, so it is filtered here. A final ".0" is dropped before comparing:
  // "1.21.0" matches the game "1.21", while "1.20.1" stays as it is. Type "HD_U" and patch "I6"
  // become the name "HD_U_I6", which is also what the sorting compares.
  return useList(optifineVersions, (versions) =>
    versions
      .filter(({ mcversion }) => mcversion.replace(/\.0$/, '') === minecraft())
      .map(({ type, patch }) => `${type}_${patch}`)
      .sort(compareNewestOptifineFirst)
      .map((name) => ({ name })),
  )
}

/** Lists the only version of LabyMod that can be installed: the newest one. */
function useLabyModList(minecraft: () => string) {
  // An empty list means that the manifest does not name the selected game.
  return useList(useLabyModManifest, ({ minecraftVersions, labyModVersion }) =>
    minecraftVersions.some(({ tag }) => tag === minecraft()) ? [{ name: labyModVersion }] : [],
  )
}
