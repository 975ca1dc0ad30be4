import { promiseTimeout, until, useDebounceFn, useEventListener, useLocalStorage } from '@vueuse/core'
import { watch, type Ref } from 'vue'
import type { Resource } from '#shared/resources/Resource'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import type { RawResourceState } from '../content/RawResourceState.ts'

const SECOND = 1000
const HALF_AN_HOUR = 30 * 60 * SECOND

/** Timeout, in ms, for asking both markets which mods they know. A silent market must not delay the results of the other one. */
const PATIENCE = 5 * SECOND

/** Delay after an answer, in ms, until the page has received the new metadata, which arrives in batches. */
const ARRIVAL = SECOND

/**
 * Asks the markets which mods they know, to find upgrades, and to recognise an installed mod in the results of another market. Asks
 * about new mods at once, and about all mods from time to time.
 */
export function useMarketIdentities(path: Ref<string>, state: Ref<RawResourceState | undefined>) {
  const { refreshMetadata } = useService(InstanceModsServiceKey)
  /** Time of the last request for each instance, in ms since 1970, by path. */
  const lastRefresh = useLocalStorage<Record<string, number>>('instanceModsLastRefreshMetadata', {}, { writeDefaults: false })

  async function updateMetadata() {
    lastRefresh.value = { ...lastRefresh.value, [path.value]: Date.now() }
    return refreshMetadata(path.value)
  }
  async function updateWhenDue() {
    if (!state.value || Math.abs(Date.now() - (lastRefresh.value[path.value] ?? 0)) <= HALF_AN_HOUR) return
    await updateMetadata().catch((error) => console.warn('Failed to ask the markets for the mods.', error))
  }
  /** Requests to the markets since the window was opened, by the SHA-1 of the mods that they asked about. */
  const asked = new Map<string, Promise<void>>()
  const unanswered = new Set<string>()
  /** Result of the last request: the markets that did not answer. */
  let answer: Promise<string[]> = Promise.resolve([])
  async function ask(hashes: string[]) {
    answer = updateMetadata()
    const silent = await Promise.race([answer, promiseTimeout(PATIENCE)]).catch((error) => console.warn('Failed to ask the markets for the mods.', error))
    await promiseTimeout(ARRIVAL)
    if (silent?.length !== 0) for (const hash of hashes) unanswered.add(hash)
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
   * Makes sure that both markets have been asked about each mod.
   * @returns false if a mod that no market has recognised may still be known to one that has not answered
   */
  async function identify() {
    for (const hash of unanswered) asked.delete(hash)
    unanswered.clear()
    await askForNewMods()
    return !state.value?.files.some(({ hash, metadata }) => !metadata.modrinth && !metadata.curseforge && unanswered.has(hash))
  }
  /**
   * Waits for a slow market after `identify`, until the user selects another instance.
   * @returns the names of markets that did not answer
   */
  async function awaitMarkets() {
    const silent = await Promise.race([answer, until(path).changed()])
    await promiseTimeout(ARRIVAL)
    return Array.isArray(silent) ? silent : []
  }
  // Ask the markets only after the folder has been read. Computing CurseForge's fingerprints of the mods would delay that.
  const updateSoon = useDebounceFn(async (hasChanged: boolean) => {
    if (hasChanged) await askForNewMods()
    await updateWhenDue()
  }, SECOND)

  watch(
    () => state.value?.files,
    (files, before) => (before || files?.length ? updateSoon(!!before) : undefined),
  )
  useEventListener(window, 'focus', updateWhenDue)

  return { updateMetadata, identify, awaitMarkets }
}
