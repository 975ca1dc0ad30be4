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
  /** SHA-1 of the shader pack's content. */
  hash: string
}

/** The mod with which the instance runs shader packs. */
interface ShaderMod {
  id: string
  name: string
  version: string
  /** URL of the mod's icon, or empty. */
  icon: string
}

/** The mod whose settings contain the selected shader pack, by the id of the installed shader mod. */
const SETTINGS: Record<string, 'optifine' | 'iris' | 'oculus' | undefined> = {
  optifine: 'optifine',
  optifabric: 'optifine',
  iris: 'iris',
  oculus: 'oculus',
}

/** Delay after a change before the settings of shader mods are read, in ms. The game and its mods may write several of them at once. */
const QUIET = 300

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
        // Without a shader mod, `select` writes the choice to all settings, so any of them has it.
        optifine: options.getShaderOptions,
      }[settings.value ?? 'optifine'](path.value)
      // If the user has disabled shaders in the game, no pack is in use, although the settings still contain its name.
      return enableShaders === 'false' ? '' : shaderPack
    },
    { delay: QUIET, about: () => path.value },
  )
  // Read the settings again when the user returns from the game, where Iris and Oculus can change them. These files are not watched.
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

  /** The instance's shader packs. Includes the selected one even if its file is missing or unreadable, so that the user can deselect it. */
  const shaderPacks = computed(() => {
    const chosen = selected.answer.value
    // "OFF" and "(internal)" mean that no shader pack is selected.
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
    /** File name of the selected shader pack. Empty if none is selected. */
    shaderPack: computed(() => selected.answer.value ?? ''),
    /** Selects a shader pack by its file name, or none. */
    select,
    refresh: selected.refresh,
    ready: isKnown,
    refreshing: isValidating,
    error,
  }
}
