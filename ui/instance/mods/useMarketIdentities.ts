import { promiseTimeout, useDebounceFn, useEventListener, useLocalStorage } from '@vueuse/core'
import { watch, type Ref } from 'vue'
import type { Resource } from '#shared/resources/Resource'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import type { RawResourceState } from '../content/RawResourceState.ts'

const SECOND = 1000
const HALF_AN_HOUR = 30 * 60 * SECOND

/** After so long without an answer, in milliseconds, a market counts as silent. It must not hold up what the other one says. */
const PATIENCE = 5 * SECOND

/** What is new of the mods comes to the page in batches. */
const ARRIVAL = SECOND

/**
 * Has the markets asked which of the mods they know: for new ones at once, and for all now and then. Without that, no mod has
 * upgrades, and what came from one market is offered by the other.
 */
export function useMarketIdentities(path: Ref<string>, state: Ref<RawResourceState | undefined>) {
  const { refreshMetadata } = useService(InstanceModsServiceKey)
  /** When each instance was looked up last. */
  const lastRefresh = useLocalStorage<Record<string, number>>('instanceModsLastRefreshMetadata', {}, { writeDefaults: false })

  async function updateMetadata() {
    lastRefresh.value = { ...lastRefresh.value, [path.value]: Date.now() }
    return refreshMetadata(path.value)
  }
  async function updateWhenDue() {
    if (!state.value || Math.abs(Date.now() - (lastRefresh.value[path.value] ?? 0)) <= HALF_AN_HOUR) return
    await updateMetadata().catch((error) => console.warn('Failed to ask the markets for the mods.', error))
  }
  /** The questions since the window was opened, by the digests of the mods that they were about. */
  const asked = new Map<string, Promise<void>>()
  const unanswered = new Set<string>()
  async function ask(hashes: string[]) {
    const answer = updateMetadata().catch((error) => console.warn('Failed to ask the markets for the mods.', error))
    const isAnswered = await Promise.race([answer, promiseTimeout(PATIENCE)])
    await promiseTimeout(ARRIVAL)
    if (!isAnswered) for (const hash of hashes) unanswered.add(hash)
  }
  async function askForNewMods() {
    const isUnknown = ({ metadata }: Resource) => !metadata.modrinth || !metadata.curseforge
    const unknown = state.value?.files.filter(isUnknown).map(({ hash }) => hash) ?? []
    const unasked = unknown.filter((hash) => !asked.has(hash))
    const question = unasked.length ? ask(unasked) : undefined
    for (const hash of unasked) asked.set(hash, question!)
    await Promise.all(unknown.map((hash) => asked.get(hash)))
  }
  /**
   * Makes sure that both markets were asked for each mod, before something is concluded from what they know.
   * @returns whether each mod is known to a market, or to neither of them. Without an answer, a mod may still turn out to be known
   */
  async function identify() {
    for (const hash of unanswered) asked.delete(hash)
    unanswered.clear()
    await askForNewMods()
    return !state.value?.files.some(({ hash, metadata }) => !metadata.modrinth && !metadata.curseforge && unanswered.has(hash))
  }
  // Not while the folder is still being read: CurseForge's number of each mod would be computed in place of that.
  const updateSoon = useDebounceFn(async (hasChanged: boolean) => {
    if (hasChanged) await askForNewMods()
    await updateWhenDue()
  }, SECOND)

  watch(
    () => state.value?.files,
    (files, before) => (before || files?.length ? updateSoon(!!before) : undefined),
  )
  useEventListener(window, 'focus', updateWhenDue)

  return { updateMetadata, identify }
}
