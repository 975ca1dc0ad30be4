import { computed, type InjectionKey, type Ref } from 'vue'
import type { Instance, RuntimeVersions } from '#shared/instances/Instance'
import { InstanceServiceKey, VersionServiceKey } from '#shared/services/keys'
import { getLoaders } from '#shared/versions/getLoaders'
import { findMatchedVersion, getBareVersion } from '#shared/versions/loaderVersions'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { ServerVersionHeader, VersionHeader } from '#shared/versions/VersionHeader'
import type { LocalVersions } from '../shell/models/useLocalVersions.ts'
import { useService } from '../shell/services/useService.ts'
import { useAnswer } from '../shell/util/useAnswer.ts'
import { getOtherRuntime } from './getOtherRuntime.ts'

export type InstanceVersion = ReturnType<typeof useInstanceVersion>
export const kInstanceVersion: InjectionKey<InstanceVersion> = Symbol('InstanceVersion')

/** Fields of an instance that determine which version it starts with, as they were when that version was looked up. */
interface VersionRequest {
  instance: string
  /** Id of the version that the instance names, or empty. */
  version: string
  requirements: RuntimeVersions
}

/** The installed version that an instance starts with. It has no `id` if that version is not installed. */
export type InstanceResolvedVersion = VersionRequest & (ResolvedVersion | { id?: undefined })

/** Delay after the last change of an instance before its version is looked up, in ms. */
const EDITING = 500

export function useInstanceVersion(instance: Ref<Instance>, { versions, servers, ready }: LocalVersions) {
  const { resolveLocalVersion } = useService(VersionServiceKey)
  const { editInstance } = useService(InstanceServiceKey)

  function getVersionHeader(runtime: RuntimeVersions, version = instance.value.version): VersionHeader | undefined {
    return instance.value.path ? findMatchedVersion(versions.value, version, runtime) : undefined
  }
  const versionHeader = computed(() => getVersionHeader(instance.value.runtime))

  const getServerHeader = (runtime: RuntimeVersions) => servers.value.find((server) => isServerOf(server, runtime))
  const serverVersionHeader = computed(() => getServerHeader(instance.value.runtime))

  /** Reads an installed version. Returns nothing if it is missing or damaged: installing it again solves both. */
  async function getResolvedVersion(header: VersionHeader | undefined, versionId: string): Promise<ResolvedVersion | undefined> {
    const id = header?.id || versionId
    if (!id) return undefined
    return resolveLocalVersion(id).catch((error) => void console.warn(`Cannot use the version ${id}`, error))
  }

  async function resolve(signal: AbortSignal): Promise<InstanceResolvedVersion | undefined> {
    const { path, version, runtime } = instance.value
    if (!path || !ready.value) return undefined
    const resolved = await getResolvedVersion(versionHeader.value, version)
    const request = { instance: path, version, requirements: { ...runtime } }
    if (!resolved || signal.aborted) return request

    // The version that an instance names takes precedence over the game and the loaders in its record.
    const requirements = getOtherRuntime(runtime, resolved)
    if (!requirements) return { ...resolved, ...request }
    console.warn(`The instance ${path}'s runtime ${describe(runtime)} is mismatched with it's version ${resolved.id} ${describe(requirements)}.`)
    // Also pass the unchanged `version`, as a change of `runtime` alone would clear it.
    void editInstance({ instancePath: path, version, runtime: requirements })
    return { ...resolved, ...request, requirements }
  }

  const { answer, error, isPending, refresh } = useAnswer(
    () => JSON.stringify([ready.value, instance.value.path, instance.value.version, instance.value.runtime, versionHeader.value]),
    resolve,
    { delay: EDITING, about: () => (ready.value ? instance.value.path : '') },
  )

  return {
    versionHeader,
    versionId: computed(() => versionHeader.value?.id),
    serverVersionHeader,
    serverVersionId: computed(() => serverVersionHeader.value?.id),
    resolvedVersion: answer,
    isValidating: computed(() => isPending.value || !ready.value),
    error,
    getVersionHeader,
    getServerHeader,
    getResolvedVersion,
    refreshResolvedVersion: refresh,
  }
}

const describe = (runtime: RuntimeVersions) => JSON.stringify(runtime, (_, value) => value || undefined)

function isServerOf({ type, minecraft, version }: ServerVersionHeader, runtime: RuntimeVersions): boolean {
  const loaders = getLoaders(runtime)
  if (minecraft !== runtime.minecraft || !type) return false
  if (type !== 'vanilla') return !!loaders[type] && getBareVersion(loaders[type], minecraft) === getBareVersion(version ?? '', minecraft)
  const { minecraft: _, ...others } = runtime
  return !Object.values(others).some(Boolean)
}
