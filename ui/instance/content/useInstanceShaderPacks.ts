import { useEventListener } from '@vueuse/core'
import { computed, type InjectionKey, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { InstanceOptionsServiceKey, InstanceShaderPacksServiceKey } from '#shared/services/keys'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'
import { useService } from '../../shell/services/useService.ts'
import { useSharedState } from '../../shell/services/useSharedState.ts'
import { SEPARATOR } from '../../shell/util/basename.ts'
import { compareNames } from '../../shell/util/compareNames.ts'
import { useAnswer } from '../../shell/util/useAnswer.ts'
import type { InstanceMods } from '../mods/useInstanceMods.ts'
import type { InstanceOptions } from '../useInstanceOptions.ts'
import type { ProjectFile } from './ProjectFile.ts'
import { RawResourceState } from './RawResourceState.ts'
import { useIsKnown } from './useIsKnown.ts'

type InstanceShaderPacks = ReturnType<typeof useInstanceShaderPacks>
export const kInstanceShaderPacks: InjectionKey<InstanceShaderPacks> = Symbol('InstanceShaderPacks')

interface ShaderPackFile extends ProjectFile {
  fileName: string
  size: number
  /** The SHA-1 of the content. */
  hash: string
}

/** The mod that draws the game with a shader pack. */
interface ShaderMod {
  id: string
  name: string
  version: string
  /** An address, or empty. */
  icon: string
}

/** In whose settings the selected pack stands, by the ids of the mods. */
const SETTINGS: Record<string, 'optifine' | 'iris' | 'oculus' | undefined> = {
  optifine: 'optifine',
  optifabric: 'optifine',
  iris: 'iris',
  oculus: 'oculus',
}

/** The game and its mods write settings while they run, and several of them at once. In milliseconds. */
const QUIET = 300

/** The shader packs of the selected instance, and which one the game uses. */
export function useInstanceShaderPacks(
  path: Ref<string>,
  runtime: Ref<RuntimeVersions>,
  { enabledMods }: Pick<InstanceMods, 'enabledMods'>,
  { gameOptions }: Pick<InstanceOptions, 'gameOptions'>,
) {
  const { watch } = useService(InstanceShaderPacksServiceKey)
  const options = useService(InstanceOptionsServiceKey)
  const { state, isValidating, error } = useSharedState(async () => (path.value ? watch(path.value) : undefined), RawResourceState, { shallow: true })

  const isKnown = useIsKnown(path, () => state.value?.files.length, isValidating)

  const shaderMod = computed<ShaderMod | undefined>(() => {
    const { optifine } = runtime.value
    const mod = enabledMods.value.find(({ modId }) => SETTINGS[modId.toLowerCase()])
    if (!optifine && !mod) return undefined
    if (!optifine && mod!.modId.toLowerCase() !== 'optifine') return { id: mod!.modId, name: mod!.name, version: mod!.version, icon: mod!.icon }
    return { id: 'optifine', name: 'Optifine', version: optifine || mod!.version, icon: BuiltinImages.optifine }
  })
  const settings = computed(() => SETTINGS[shaderMod.value?.id.toLowerCase() ?? ''])

  const selected = useAnswer(
    () => JSON.stringify([path.value, settings.value, gameOptions.value?.shaderPack]),
    async () => {
      if (!path.value) return ''
      const { shaderPack = '', enableShaders } = await {
        iris: options.getIrisShaderOptions,
        oculus: options.getOculusShaderOptions,
        // Without any shader mod they hold what is chosen for the time when there is one.
        optifine: options.getShaderOptions,
      }[settings.value ?? 'optifine'](path.value)
      // Who switches them off in the game keeps the name of the pack.
      return enableShaders === 'false' ? '' : shaderPack
    },
    { delay: QUIET, about: () => path.value },
  )
  // The settings of Iris and Oculus are not followed, and players change them in the game.
  useEventListener(window, 'focus', () => selected.refresh())

  async function select(shaderPack = '') {
    const edits = { optifine: options.editShaderOptions, iris: options.editIrisShaderOptions, oculus: options.editOculusShaderOptions }
    const chosen = settings.value ? [edits[settings.value]] : Object.values(edits)
    for (const edit of chosen) await edit({ instancePath: path.value, shaderPack })
    await selected.refresh()
  }

  const readable = computed(() => {
    const files = state.value?.files.toSorted((one, other) => compareNames(one.fileName, other.fileName)) ?? []
    return files.map(({ path, fileName, size, mtime, hash, metadata: { modrinth, curseforge } }): ShaderPackFile => ({
      path,
      fileName,
      size,
      mtime,
      hash,
      modrinth,
      curseforge,
      version: '',
      enabled: fileName === selected.answer.value,
    }))
  })

  /** With the one that is chosen, also when its file has gone or cannot be read: the player must be able to let it go. */
  const shaderPacks = computed(() => {
    const chosen = selected.answer.value
    // Two names stand for the game's own pictures.
    if (!state.value || !chosen || /^(OFF|\(internal\))$/.test(chosen) || readable.value.some(({ enabled }) => enabled)) return readable.value
    const missing: ShaderPackFile = {
      path: [path.value, 'shaderpacks', chosen].join(SEPARATOR),
      fileName: chosen,
      size: 0,
      mtime: 0,
      hash: '',
      version: '',
      enabled: true,
    }
    return [missing, ...readable.value]
  })

  return {
    shaderPacks,
    shaderMod,
    /** The file name of the pack that the game uses; empty for none. */
    shaderPack: computed(() => selected.answer.value ?? ''),
    /** Makes the game use a pack, or none. */
    select,
    /** Looks again which one that is. */
    refresh: selected.refresh,
    /** False until it is known what there is. */
    ready: isKnown,
    refreshing: isValidating,
    error,
  }
}
