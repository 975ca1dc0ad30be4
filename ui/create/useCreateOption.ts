import { computed, reactive, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import type { GameProfile } from '#shared/accounts/UserProfile'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { makeUniqueName } from '#shared/instances/makeUniqueName'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import { limitModpackConfig } from '#shared/modpacks/limitModpackConfig'
import type { CreateInstanceOptions } from '#shared/services/InstanceService'
import { InstanceInstallServiceKey, InstanceServiceKey, VersionMetadataServiceKey } from '#shared/services/keys'
import type { LatestMinecraftVersion } from '../instance/versionLists/useLatestMinecraftVersion.ts'
import { useService } from '../shell/services/useService.ts'
import { findNameProblem, getDefaultName } from './instanceName.ts'

type CreateOption = ReturnType<typeof useCreateOption>
export const kCreateOption: InjectionKey<CreateOption> = Symbol('CreateOption')

export function useCreateOption(
  gameProfile: Ref<GameProfile>,
  instances: Ref<Instance[]>,
  { findRelease }: LatestMinecraftVersion,
  javas: Ref<readonly JavaRecord[]>,
) {
  const { createInstance } = useService(InstanceServiceKey)
  const { installInstanceFiles } = useService(InstanceInstallServiceKey)
  const { getLatestMinecraftRelease } = useService(VersionMetadataServiceKey)

  const data = reactive(createTemplate())
  const files = shallowRef<InstanceFile[]>([])
  const loading = ref(false)
  const isReading = ref(false)
  const error = shallowRef<unknown>()
  /** Whether the last chosen modpack could not be read. */
  const isUnreadable = ref(false)

  /** Whether the instance has been created. Its own name then counts as taken, which the closing dialog must not show as an error. */
  const isCreated = ref(false)
  const takenNames = computed<string[]>((before) => (isCreated.value && before) || instances.value.map(({ name }) => name))
  const defaultName = computed(() => getDefaultName(data.runtime, takenNames.value))
  const nameProblem = computed(() => findNameProblem(data.name || defaultName.value, takenNames.value))

  function reset() {
    Object.assign(data, createTemplate(), { author: gameProfile.value.name })
    files.value = []
    loading.value = false
    isReading.value = false
    error.value = undefined
    isUnreadable.value = false
    isCreated.value = false
    void chooseNewestRelease(data)
  }
  async function chooseNewestRelease({ runtime }: Instance) {
    const release = (await findRelease()) || (await getLatestMinecraftRelease())
    // The user may have chosen a version of the game while the newest release was being looked up.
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

  /** Fills in the properties and files of a modpack. Properties that could harm this machine are left out. */
  async function update(config: ModpackInstanceConfig | Promise<ModpackInstanceConfig>, configFiles: InstanceFile[] | Promise<InstanceFile[]>) {
    isReading.value = true
    const before = { ...data }
    const read = await follow(Promise.all([configFiles, Promise.resolve(config).then(fill)]))
    isReading.value = false
    isUnreadable.value = !read
    if (read) files.value = read[0]
    // With the modpack's properties, but without its files, the instance would lack its mods.
    else Object.assign(data, before)
  }
  function fill(config: ModpackInstanceConfig) {
    const knownJavas = javas.value.map(({ path }) => path)
    // A copy, as the record of an instance that a friend shares can change later.
    const given: Partial<Instance> = JSON.parse(JSON.stringify(limitModpackConfig(config, knownJavas)))
    const template = createTemplate()
    const names = Object.keys(template) as (keyof Instance)[]
    Object.assign(data, Object.fromEntries(names.map((name) => [name, given[name] ?? template[name]])), {
      name: makeUniqueName(given.name ?? '', takenNames.value),
      runtime: { ...template.runtime, ...given.runtime },
    })
  }

  /** Returns the memory settings. Amounts that the user leaves empty are undefined, so that the global settings apply. */
  function getMemory(): Pick<Instance, 'minMemory' | 'maxMemory' | 'assignMemory'> {
    const [minMemory, maxMemory] = [data.minMemory || undefined, data.maxMemory || undefined]
    // Without `assignMemory`, the amounts would be saved but not used.
    return { minMemory, maxMemory, assignMemory: data.assignMemory ?? (minMemory || maxMemory ? true : undefined) }
  }

  /**
   * Returns the instance's path, or nothing if there is an `error`. The options are kept until `reset`.
   * @param onCreated called with the path before the files are installed
   */
  async function create(onCreated?: (path: string) => void): Promise<string | undefined> {
    const { upstream } = data
    const options: CreateInstanceOptions = { ...data, ...getMemory(), name: data.name || defaultName.value }
    const chosenFiles = files.value
    isCreated.value = true
    const path = await follow(createInstance(options))
    isCreated.value = !!path
    if (!path) return undefined
    // The installation starts before the instance is shown, so that the launch button does not offer to start a game without its files.
    const installation = chosenFiles.length && installInstanceFiles({ kind: 'new-game', path, files: chosenFiles, upstream })
    onCreated?.(path)
    // The task of the installation shows this error to the user.
    await Promise.resolve(installation).catch(console.error)
    return path
  }

  return { data, files, loading, isReading, error, isUnreadable, defaultName, nameProblem, getMemory, update, create, reset }
}
