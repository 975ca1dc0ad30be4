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

/** The instance that is about to be created. */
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
  /** What will be installed into it. */
  const files = shallowRef<InstanceFile[]>([])
  const loading = ref(false)
  /** Whether it is a modpack that is waited for. */
  const isReading = ref(false)
  const error = shallowRef<unknown>()
  /** Whether the modpack that was chosen last could not be read. A game made now would lack its mods. */
  const isUnreadable = ref(false)

  /** Whether it has been created. Its own name is taken then, and nobody must read that while the dialog goes away. */
  const isCreated = ref(false)
  const takenNames = computed<string[]>((before) => (isCreated.value && before) || instances.value.map(({ name }) => name))
  const defaultName = computed(() => getDefaultName(data.runtime, takenNames.value))
  const nameProblem = computed(() => findNameProblem(data.name || defaultName.value, takenNames.value))

  /** Begins anew. */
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

  /** Takes over what somebody else's modpack says, as far as it may, with the files that belong to it. */
  async function update(config: ModpackInstanceConfig | Promise<ModpackInstanceConfig>, configFiles: InstanceFile[] | Promise<InstanceFile[]>) {
    files.value = []
    isReading.value = true
    const read = await follow(Promise.all([configFiles, Promise.resolve(config).then(fill)]))
    isReading.value = false
    isUnreadable.value = !read
    if (read) files.value = read[0]
  }
  function fill(config: ModpackInstanceConfig) {
    const knownJavas = javas.value.map(({ path }) => path)
    // A copy: what a friend shares changes with them.
    const given: Partial<Instance> = JSON.parse(JSON.stringify(limitModpackConfig(config, knownJavas)))
    const template = createTemplate()
    const names = Object.keys(template) as (keyof Instance)[]
    Object.assign(data, Object.fromEntries(names.map((name) => [name, given[name] ?? template[name]])), {
      name: makeUniqueName(given.name ?? '', takenNames.value),
      runtime: { ...template.runtime, ...given.runtime },
    })
  }

  /** An amount that the user leaves empty is that of all games. */
  function getMemory(): Pick<Instance, 'minMemory' | 'maxMemory' | 'assignMemory'> {
    const [minMemory, maxMemory] = [data.minMemory || undefined, data.maxMemory || undefined]
    // Without this, the amounts would be kept but not used.
    return { minMemory, maxMemory, assignMemory: data.assignMemory ?? (minMemory || maxMemory ? true : undefined) }
  }

  /**
   * Answers with the path of the new instance, or with nothing when there is an `error`. What was chosen stands until
   * somebody begins anew.
   * @param onCreated hears of the path before the files are installed
   */
  async function create(onCreated?: (path: string) => void): Promise<string | undefined> {
    const { upstream } = data
    const options: CreateInstanceOptions = { ...data, ...getMemory(), name: data.name || defaultName.value }
    const chosenFiles = files.value
    isCreated.value = true
    const path = await follow(createInstance(options))
    isCreated.value = !!path
    if (!path) return undefined
    // Asked for before the game shows: its button would offer to start it without them.
    const installation = chosenFiles.length && installInstanceFiles({ kind: 'new-game', path, files: chosenFiles, upstream })
    onCreated?.(path)
    // The task of the installation tells the user what went wrong.
    await Promise.resolve(installation).catch(console.error)
    return path
  }

  return { data, files, loading, isReading, error, isUnreadable, defaultName, nameProblem, getMemory, update, create, reset }
}
