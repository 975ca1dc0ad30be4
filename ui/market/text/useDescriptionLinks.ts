import { CurseforgeClassId } from '#shared/market/curseforge'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { useOpenProject } from '../../content/useOpenProject.ts'
import { useMarketKeys } from '../../shell/models/useMarketKeys.ts'
import { curseforgeClient } from '../clients.ts'

interface ProjectAddress {
  market: 'modrinth' | 'curseforge'
  /** The project's name in addresses. */
  slug: string
  /** On CurseForge, another class may have a project of the same name. */
  classId?: CurseforgeClassId
}

const CLASSES: Record<string, CurseforgeClassId | undefined> = {
  'mc-mods': CurseforgeClassId.mod,
  'texture-packs': CurseforgeClassId.resourcePack,
  shaders: CurseforgeClassId.shaderPack,
}

/** Reads which project a page of a market is about. Modpacks are none that an instance could have. */
export function readProjectAddress(address: string): ProjectAddress | undefined {
  const { hostname = '', pathname = '' } = tryParseUrl(address) ?? {}
  // eslint-disable-next-line texts/known-message-keys -- a host, no text
  if (hostname === 'modrinth.com') {
    const slug = /^\/(?:mod|shaders?|resourcepacks?)\/([^/]+)/.exec(pathname)?.[1]
    return slug ? { market: 'modrinth', slug } : undefined
  }
  if (!/^(www\.)?curseforge\.com$/.test(hostname)) return undefined
  const [, name = '', slug] = /^\/minecraft\/([^/]+)\/([^/]+)/.exec(pathname) ?? []
  const classId = CLASSES[name]
  return classId && slug ? { market: 'curseforge', slug, classId } : undefined
}

/** Opens the projects that links lead to in the page, in place of the browser. Tells whether a link led to one. */
export function useDescriptionLinks() {
  const { hasCurseforge } = useMarketKeys()
  const open = useOpenProject()

  return async function openProject(address: string): Promise<boolean> {
    const project = readProjectAddress(address)
    if (!project || (project.market === 'curseforge' && !hasCurseforge.value)) return false
    if (project.market === 'modrinth') {
      await open(`modrinth:${project.slug}`)
      return true
    }
    const found = await curseforgeClient.searchMods({ slug: project.slug, classId: project.classId, pageSize: 1 }).catch(() => undefined)
    if (!found?.data[0]) return false
    await open(`curseforge:${found.data[0].id}`)
    return true
  }
}
