import { tryParseUrl } from '#shared/util/tryParseUrl'
import { useOpenProject } from '../../content/useOpenProject.ts'
import { curseforgeClient } from '../clients.ts'
import { useMarketKeys } from '../useMarketKeys.ts'

interface ProjectAddress {
  market: 'modrinth' | 'curseforge'
  /** The project's name in addresses. */
  slug: string
}

/** Reads which project a page of a market is about. Modpacks are none that an instance could have. */
export function readProjectAddress(address: string): ProjectAddress | undefined {
  const { hostname = '', pathname = '' } = tryParseUrl(address) ?? {}
  const pages: [ProjectAddress['market'], RegExp, RegExp][] = [
    ['modrinth', /^modrinth\.com$/, /^\/(?:mod|shaders?|resourcepacks?)\/([^/]+)/],
    ['curseforge', /^(www\.)?curseforge\.com$/, /^\/minecraft\/(?:mc-mods|texture-packs)\/([^/]+)/],
  ]
  for (const [market, host, path] of pages) {
    const slug = host.test(hostname) && path.exec(pathname)?.[1]
    if (slug) return { market, slug }
  }
  return undefined
}

/** Opens links between projects in the page, in place of the browser. Bind the result to the clicks on a description. */
export function useDescriptionLinks() {
  const { hasCurseforge } = useMarketKeys()
  const open = useOpenProject()

  return async function routeDescriptionLink(event: MouseEvent) {
    const address = (event.target as Element).closest('a')?.href ?? ''
    const project = readProjectAddress(address)
    if (!project || (project.market === 'curseforge' && !hasCurseforge.value)) return
    event.preventDefault()
    event.stopPropagation()
    if (project.market === 'modrinth') {
      await open(`modrinth:${project.slug}`)
      return
    }
    const found = await curseforgeClient.searchMods({ slug: project.slug, pageSize: 1 }).catch(() => undefined)
    if (found?.data[0]) await open(`curseforge:${found.data[0].id}`)
    else window.open(address, 'browser')
  }
}
