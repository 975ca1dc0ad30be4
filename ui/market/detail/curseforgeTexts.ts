import { toValue, type MaybeRefOrGetter } from 'vue'
import { decodePercents } from '#shared/util/decodePercents'
import type { CachedFetch } from '../../shell/cache/fetchCache.ts'
import { curseforgeClient } from '../clients.ts'

// Descriptions and changelogs from CurseForge, as HTML.

export const getCurseforgeDescriptionSWR = (modId: MaybeRefOrGetter<number | undefined>): CachedFetch<string> => ({
  key: () => (toValue(modId) ? `/curseforge/${toValue(modId)}/description` : undefined),
  fetcher: async (signal) => unwrapLinks(await curseforgeClient.getModDescription(toValue(modId)!, signal)),
})

export const getCurseforgeChangelogSWR = (modId: MaybeRefOrGetter<number>, fileId: MaybeRefOrGetter<number | undefined>): CachedFetch<string> => ({
  key: () => (toValue(fileId) ? `/cureforge/${toValue(modId)}/${toValue(fileId)}/changelog` : undefined),
  fetcher: async (signal) => unwrapLinks(await curseforgeClient.getModFileChangelog(toValue(modId), toValue(fileId)!, signal)),
})

const SITE = 'https://www.curseforge.com'

/** Makes relative links absolute, and replaces links to CurseForge's redirect page by their targets. */
function unwrapLinks(html: string): string {
  // A document from `DOMParser` runs no scripts and fetches nothing.
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const name of ['href', 'src']) {
    for (const element of body.querySelectorAll(`[${name}]`)) {
      const written = element.getAttribute(name)!
      // Links such as "#changes" lead to another place in the same text, and stay as they are.
      const address = written.startsWith('#') ? null : URL.parse(written, SITE)
      const target = address?.searchParams.get('remoteUrl')
      if (address) element.setAttribute(name, target ? decodePercents(target) : address.href)
    }
  }
  return body.innerHTML
}
