import { promiseTimeout, useDebounceFn, useEventListener, useLocalStorage } from '@vueuse/core'
import { watch, type Ref } from 'vue'
import type { Resource } from '#shared/resources/Resource'
import { InstanceModsServiceKey } from '#shared/services/keys'
import type { RawResourceState } from '../content/RawResourceState.ts'
import { useService } from '../shell/services/useService.ts'

const SECOND = 1000
const HALF_AN_HOUR = 30 * 60 * SECOND

/** What is new of the mods comes to the page in batches. */
const ARRIVAL = SECOND

/** Has the markets asked now and then which of the mods they know. Without that, no mod has upgrades. */
export function useMarketIdentities(path: Ref<string>, state: Ref<RawResourceState | undefined>) {
  const { refreshMetadata } = useService(InstanceModsServiceKey)
  /** When each instance was looked up last. */
  const lastRefresh = useLocalStorage<Record<string, number>>('instanceModsLastRefreshMetadata', {}, { writeDefaults: false })

  async function updateMetadata() {
    lastRefresh.value = { ...lastRefresh.value, [path.value]: Date.now() }
    await refreshMetadata(path.value)
  }
  async function updateWhenDue() {
    if (!state.value || Date.now() - (lastRefresh.value[path.value] ?? 0) <= HALF_AN_HOUR) return
    await updateMetadata().catch((error) => console.warn('Failed to ask the markets for the mods.', error))
  }
  /** The digests of the mods that the markets were asked for since the window was opened. */
  const asked = new Set<string>()
  /** Makes sure that the markets were asked for each mod, before something is concluded from what they know. */
  async function identify() {
    const isUnknown = ({ hash, metadata }: Resource) => !metadata.modrinth && !metadata.curseforge && !asked.has(hash)
    const unknown = state.value?.files.filter(isUnknown) ?? []
    if (!unknown.length) return
    for (const { hash } of unknown) asked.add(hash)
    await updateMetadata()
    await promiseTimeout(ARRIVAL)
  }
  const updateSoon = useDebounceFn(updateWhenDue, SECOND)

  watch(() => state.value?.files, (files, before) => (before ? updateSoon() : files?.length && updateWhenDue()))
  useEventListener(window, 'focus', updateWhenDue)

  return { updateMetadata, identify }
}
