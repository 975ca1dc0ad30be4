import { useLocalStorage } from '@vueuse/core'
import { toValue, type MaybeRefOrGetter } from 'vue'
import type { CachedFetch } from '../shell/cache/fetchCache.ts'
import { ftbClient } from './clients.ts'
import type { FTBModpackManifest, FTBVersionManifest } from './FeedTheBeastClient.ts'

export const useFTBModpackManifest = (id: MaybeRefOrGetter<number>): CachedFetch<FTBModpackManifest> => ({
  key: () => `/ftb/${toValue(id)}`,
  fetcher: () => ftbClient.getModpackManifest(toValue(id)),
})

/** A version of a modpack with what is known of the modpack itself. */
export type CachedFTBModpackVersion = FTBVersionManifest & { iconUrl: string; projectName: string; authors: { name: string }[] }

/** The modpack versions that the user has looked at, from which new instances can be made. */
export function useFTBCache() {
  const cache = useLocalStorage<CachedFTBModpackVersion[]>('cachedFTB', [])
  return { cache, dispose: () => void (cache.value = []) }
}
