import { toValue, type MaybeRefOrGetter } from 'vue'
import { decodePercents } from '#shared/util/decodePercents'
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

const SITE = 'https://www.curseforge.com'

/** Addresses are written for CurseForge's own pages, which lead links to other sites through one of them. */
function unwrapLinks(html: string): string {
  // Nothing in such a document runs or is fetched.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const name of ['href', 'src']) {
    for (const element of body.querySelectorAll(`[${name}]`)) {
      const written = element.getAttribute(name)!
      // A place in the text itself is none on the site.
      const address = written.startsWith('#') ? null : URL.parse(written, SITE)
      const target = address?.searchParams.get('remoteUrl')
      if (address) element.setAttribute(name, target ? decodePercents(target) : address.href)
    }
  }
  return body.innerHTML
}
