/*
 * Describes how to fetch the manifest of an FTB modpack through the fetch cache, and keeps modpack
 * versions in a stored list that runs from the oldest to the newest.
 */
import { useLocalStorage } from '@vueuse/core'
import { toValue, type MaybeRefOrGetter } from 'vue'
import type { CachedFTBModpackVersion, FTBModpackManifest } from '#shared/market/ftb'
import type { CachedFetch } from '../shell/cache/fetchCache.ts'
import { storeIfRoom } from '../shell/cache/LocalStorageCache.ts'
import { ftbClient } from './clients.ts'

export const useFTBModpackManifest = (id: MaybeRefOrGetter<number>): CachedFetch<FTBModpackManifest> => ({
  key: () => `/ftb/${toValue(id)}`,
  fetcher: (signal) => ftbClient.getModpackManifest(toValue(id), signal),
})

export function useFTBCache() {
  const cache = useLocalStorage<CachedFTBModpackVersion[]>('cachedFTB', [], { writeDefaults: false })

  /** Stores the version of a modpack. Each takes up to 1 MB, so the oldest ones are removed when the local storage is full. */
  function remember(version: CachedFTBModpackVersion) {
    // A version that is stored again moves to the end, so it is removed last.
    let list = [...cache.value.filter(({ id, parent }) => id !== version.id || parent !== version.parent), version]
    // Ends with an empty list when not even the new version fits.
    while (list.length > 0 && !hasRoom(list)) list = list.slice(1)
    cache.value = list
  }
  return { cache, remember, dispose: () => void (cache.value = []) }
}

/**
 * Finds out by trying to store the list; any error counts as no room.
 */
function hasRoom(list: CachedFTBModpackVersion[]): boolean {
  try {
    storeIfRoom('cachedFTB', JSON.stringify(list))
    return true
  } catch {
    return false
  }
}
