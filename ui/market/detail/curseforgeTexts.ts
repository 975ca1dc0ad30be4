import { toValue, type MaybeRefOrGetter } from 'vue'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { CachedFetch } from '../../shell/cache/fetchCache.ts'
import { curseforgeClient } from '../clients.ts'

// What authors write on CurseForge, as markup.

export const getCurseforgeDescriptionSWR = (modId: MaybeRefOrGetter<number | undefined>): CachedFetch<string> => ({
  key: () => (toValue(modId) ? `/curseforge/${toValue(modId)}/description` : undefined),
  fetcher: async (signal) => unwrapLinks(await curseforgeClient.getModDescription(toValue(modId)!, signal)),
})

export const getCurseforgeChangelogSWR = (modId: MaybeRefOrGetter<number>, fileId: MaybeRefOrGetter<number | undefined>): CachedFetch<string> => ({
  key: () => (toValue(fileId) ? `/cureforge/${toValue(modId)}/${toValue(fileId)}/changelog` : undefined),
  fetcher: async (signal) => unwrapLinks(await curseforgeClient.getModFileChangelog(toValue(modId), toValue(fileId)!, signal)),
})

/** CurseForge leads links to other sites through a page of its own. */
function unwrapLinks(html: string): string {
  // Nothing in such a document runs or is fetched.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const link of body.querySelectorAll('a[href*=remoteUrl]')) {
    const target = tryParseUrl(new URL(link.getAttribute('href')!, 'https://www.curseforge.com').href)?.searchParams.get('remoteUrl')
    if (target) link.setAttribute('href', decode(target))
  }
  return body.innerHTML
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
