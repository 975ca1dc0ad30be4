import { computed, type InjectionKey, type Ref } from 'vue'
import type { InstanceSaveMetadata } from '#shared/saves/Save'
import { InstanceSavesServiceKey } from '#shared/services/keys'
import { Saves } from '#shared/state/Saves'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'
import { useService } from '../../shell/services/useService.ts'
import { useSharedState } from '../../shell/services/useSharedState.ts'
import { compareNames } from '../../shell/util/compareNames.ts'
import { useAnswer } from '../../shell/util/useAnswer.ts'
import type { ProjectFile } from './ProjectFile.ts'
import { useIsKnown } from './useIsKnown.ts'

type InstanceSave = ReturnType<typeof useInstanceSave>
export const kInstanceSave: InjectionKey<InstanceSave> = Symbol('InstanceSave')

/** A world, as pages list it. Worlds of the instance are enabled. Worlds that are only in the shared folder are not. */
export type SaveFile = InstanceSaveMetadata & ProjectFile

export function useInstanceSave(path: Ref<string>) {
  const service = useService(InstanceSavesServiceKey)
  const { state, isValidating, error, revalidate: revalidateSaves } = useSharedState(async () => (path.value ? service.watch(path.value) : undefined), Saves)
  const isKnown = useIsKnown(path, () => state.value?.saves.length, isValidating)
  const link = useAnswer(
    () => path.value,
    async () => !!path.value && service.isSaveLinked(path.value),
    { about: () => path.value },
  )
  const shared = useAnswer(
    () => JSON.stringify([path.value, link.answer.value]),
    async () => (path.value ? service.getSharedSaves() : []),
    { about: () => path.value },
  )

  /** Whether the instance uses the shared folder of worlds in place of its own. Then all shared worlds are its own, too. */
  const isInstanceLinked = computed(() => !!link.answer.value)
  const saves = computed(() => listByName(state.value?.saves ?? [], true))
  const sharedSaves = computed(() => {
    if (isInstanceLinked.value) return []
    const linked = new Set(saves.value.map(({ linkTo }) => linkTo))
    return listByName(
      (shared.answer.value ?? []).filter((save) => !linked.has(save.path)),
      false,
    )
  })

  async function revalidate() {
    revalidateSaves()
    await link.refresh()
    await shared.refresh()
  }

  /** Adds a world of the shared folder to the instance. Returns the path of the world in the instance. */
  async function enableSave(save: SaveFile) {
    if (isInstanceLinked.value) return save.path
    const enabled = await service.importSave({ instancePath: path.value, path: save.path })
    await revalidate()
    return enabled
  }

  /** Removes a world from the instance and keeps it in the shared folder. Returns its path there, if it is known. */
  async function disableSave({ name: saveName, linkTo, path: savePath }: SaveFile) {
    if (isInstanceLinked.value) return savePath
    const options = { instancePath: path.value, saveName }
    if (linkTo) await service.deleteSave(options)
    const shared = linkTo ?? (await service.shareSave(options))
    await revalidate()
    return shared
  }

  /** Deletes a world by its whole path: another instance may have been selected meanwhile, with a world of the same name. */
  async function deleteSave({ path: saveName, enabled }: SaveFile) {
    await service.deleteSave(enabled ? { instancePath: path.value, saveName } : { saveName })
    await revalidate()
  }

  return {
    saves,
    sharedSaves,
    ready: isKnown,
    isValidating,
    error,
    revalidate,
    isInstanceLinked,
    isInstanceLinkValidating: link.isPending,
    enableSave,
    disableSave,
    deleteSave,
  }
}

/** Sorts worlds by name. The service returns them in the order in which it has read them, which varies. */
const listByName = (saves: readonly InstanceSaveMetadata[], enabled: boolean) =>
  saves.map((save) => toFile(save, enabled)).sort((one, other) => compareNames(one.name, other.name))

const toFile = (save: InstanceSaveMetadata, enabled: boolean): SaveFile => ({
  ...save,
  // Browsers cache a picture by its URL. The URL has to change when the world gets a new picture, or another world gets its name.
  icon: save.icon ? `${save.icon}&lastPlayed=${save.lastPlayed}` : BuiltinImages.unknownServer,
  version: '',
  mtime: save.lastPlayed,
  enabled,
})
