import { computed, reactive, ref, shallowRef, toRaw, type InjectionKey, type Ref } from 'vue'
import type { GameProfile } from '#shared/accounts/UserProfile'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { CreateInstanceOptions } from '#shared/services/InstanceService'
import { InstanceInstallServiceKey, InstanceServiceKey, VersionMetadataServiceKey } from '#shared/services/keys'
import type { LatestMinecraftVersion } from '../shell/models/useLatestMinecraftVersion.ts'
import { useService } from '../shell/services/useService.ts'
import { findNameProblem, getDefaultName } from './instanceName.ts'

export type CreateOption = ReturnType<typeof useCreateOption>
export const kCreateOption: InjectionKey<CreateOption> = Symbol('CreateOption')

/**
 * What a template, a modpack or another player may say about an instance. Commands and environment variables are not
 * among it: they would run on this machine.
 */
const CONFIGURABLE = [
  ...(['name', 'author', 'description', 'url', 'icon', 'modpackVersion', 'upstream', 'server'] as const),
  ...(['java', 'minMemory', 'maxMemory', 'vmOptions', 'mcOptions', 'showLog', 'hideLauncher'] as const),
]

/** The instance that is about to be created. */
export function useCreateOption(gameProfile: Ref<GameProfile>, instances: Ref<Instance[]>, { findRelease }: LatestMinecraftVersion) {
  const { createInstance } = useService(InstanceServiceKey)
  const { installInstanceFiles } = useService(InstanceInstallServiceKey)
  const { getLatestMinecraftRelease } = useService(VersionMetadataServiceKey)

  const data = reactive(createTemplate())
  /** What will be installed into it. */
  const files = shallowRef<InstanceFile[]>([])
  const loading = ref(false)
  const error = shallowRef<unknown>()

  const takenNames = computed(() => instances.value.map(({ name }) => name))
  const defaultName = computed(() => getDefaultName(data.runtime, takenNames.value))
  const nameProblem = computed(() => findNameProblem(data.name || defaultName.value, takenNames.value))

  /** Begins anew. */
  function reset() {
    Object.assign(data, createTemplate(), { author: gameProfile.value.name })
    files.value = []
    loading.value = false
    error.value = undefined
    void chooseNewestRelease(data)
  }
  async function chooseNewestRelease({ runtime }: Instance) {
    const release = (await findRelease()) || (await getLatestMinecraftRelease())
    // The user may have been faster.
    runtime.minecraft ||= release
  }
  reset()

  async function follow<Result>(work: Promise<Result>): Promise<Result | undefined> {
    loading.value = true
    error.value = undefined
    try {
      return await work
    } catch (failure) {
      error.value = failure
      return undefined
    } finally {
      loading.value = false
    }
  }

  /** Takes over what a template says, with the files that belong to it. */
  async function update(config: Partial<CreateInstanceOptions>, configFiles: InstanceFile[] | Promise<InstanceFile[]>) {
    const template = createTemplate()
    const given = structuredClone(toRaw(config))
    Object.assign(data, Object.fromEntries(CONFIGURABLE.map((name) => [name, given[name] ?? template[name]])))
    if (given.runtime) data.runtime = { ...template.runtime, ...given.runtime }
    files.value = (await follow(Promise.resolve(configFiles))) ?? files.value
  }

  /**
   * Answers with the path of the new instance, or with nothing when there is an `error`.
   * @param onCreated hears of the path before the files are installed
   */
  async function create(onCreated?: (path: string) => void): Promise<string | undefined> {
    const { upstream, minMemory, maxMemory } = data
    const options: CreateInstanceOptions = {
      ...data,
      name: data.name || defaultName.value,
      // Without this, the amounts would be kept but not used.
      assignMemory: data.assignMemory ?? (minMemory || maxMemory ? true : undefined),
    }
    const chosenFiles = files.value
    const path = await follow(createInstance(options))
    if (!path) return undefined
    onCreated?.(path)
    reset()
    if (chosenFiles.length) {
      // The task of the installation tells the user what went wrong.
      await installInstanceFiles({ path, files: chosenFiles, ...(upstream ? { upstream } : { oldFiles: [] }) }).catch(console.error)
    }
    return path
  }

  return { data, files, loading, error, defaultName, nameProblem, update, create, reset }
}
