import { computed, onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { groupLocalFiles } from '../content/groupLocalFiles.ts'
import { createLocalEntry } from '../content/ProjectEntry.ts'
import { bigramSimilarity } from '../content/rankByKeyword.ts'
import type { SearchModel } from '../content/useSearchModel.ts'
import { createModFileReader } from '../instance/mods/getModFileFromResource.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { useMarketTitles } from '../market/useProjectSummary.ts'
import { useService } from '../shell/services/useService.ts'
import { useAnswer } from '../shell/util/useAnswer.ts'
import { describeMod, optifine } from './describeMod.ts'

const noMods: ModFile[] = []

export function useLocalModsSearch(path: Ref<string>, runtime: Ref<RuntimeVersions>, mods: Ref<ModFile[]>, { keyword, modLoader }: SearchModel) {
  const { searchInstalled } = useService(InstanceModsServiceKey)

  const isOpen = ref(false)
  /** Whether the keyword is long enough for a search: nearly every name contains a single letter. */
  const isTelling = computed(() => keyword.value.length > 1)
  const { answer, isPending } = useAnswer(
    () => (isOpen.value && isTelling.value && modLoader.value ? JSON.stringify([path.value, keyword.value, modLoader.value]) : ''),
    async () => {
      if (!isOpen.value || !isTelling.value || !modLoader.value) return []
      const [instancePath, loader] = [path.value, modLoader.value]
      const found = await searchInstalled(keyword.value)
      return found.filter((file) => !isInside(instancePath, file.path) && isFor(loader, file.metadata)).map(createModFileReader(runtime.value))
    },
    { delay: 300 },
  )

  const entries = computed(() => {
    const own = new Set(mods.value)
    return groupLocalFiles([...own, ...(answer.value ?? [])], describeMod, (mod) => own.has(mod))
  })
  /** The row of OptiFine, if the keyword resembles its name. It needs no file, as OptiFine can also be part of the instance's version. */
  const builtin = computed(() => (bigramSimilarity(keyword.value, 'optifine') > 0.5 ? [createLocalEntry<ModFile>(optifine)] : []))
  const instancesAll = computed(() => entries.value.filter(({ installed }) => installed.length > 0))
  /** Titles of the installed mods at the markets, by the paths of their files. The files themselves may contain other names. */
  const titles = shallowRef<ReadonlyMap<string, string>>(new Map())
  const instances = computed(() => {
    const text = keyword.value.trim().toLowerCase().normalize()
    const fits = ({ name, fileName, path }: ModFile) =>
      [name, fileName, titles.value.get(path) ?? ''].some((each) => each.toLowerCase().normalize().includes(text))
    const found = instancesAll.value.filter(({ installed }) => installed.some(fits))
    return runtime.value.optifine ? [...found, ...builtin.value] : found
  })

  return {
    instances,
    instancesAll,
    /** Mods in other instances that match the keyword. Those that this instance has, too, are only listed if no market knows them. */
    cached: computed(() => [
      ...entries.value.filter(
        ({ installed, files, modrinthProjectId, curseforgeProjectId }) =>
          installed.length === 0 || (files.length > installed.length && !modrinthProjectId && !curseforgeProjectId),
      ),
      ...builtin.value,
    ]),
    loadingCached: isPending,
    /** Searches for mods in other instances while the calling page is open. */
    effect() {
      isOpen.value = true
      useMarketTitles(
        () => (isTelling.value ? mods.value : noMods),
        (found) => (titles.value = found),
      )
      onScopeDispose(() => (isOpen.value = false))
    },
  }
}

const isInside = (folder: string, path: string) => path.startsWith(folder) && /^[\\/]/.test(path.slice(folder.length))

function isFor(loader: string, { forge, neoforge, fabric, quilt }: ResourceMetadata): boolean {
  if (loader === 'forge') return !!forge
  if (loader === 'neoforge') return !!(neoforge || forge)
  return loader === 'quilt' ? !!quilt : loader === 'fabric' && !!fabric
}
