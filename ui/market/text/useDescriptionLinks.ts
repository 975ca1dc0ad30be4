import type { MarketName } from '#shared/market/MarketType'
import { CurseforgeClassId } from '#shared/market/curseforge'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { useOpenProject } from '../../content/useOpenProject.ts'
import { useMarketKeys } from '../../shell/models/useMarketKeys.ts'
import { curseforgeClient } from '../clients.ts'

interface ProjectAddress {
  market: MarketName
  slug: string
  /** Class of the project. CurseForge's slugs are only unique within a class. */
  classId?: CurseforgeClassId
}

const CLASSES: Record<string, CurseforgeClassId | undefined> = {
  'mc-mods': CurseforgeClassId.mod,
  'texture-packs': CurseforgeClassId.resourcePack,
  shaders: CurseforgeClassId.shaderPack,
}

/** Finds the project that a market's page is about. Modpacks are ignored, as an instance cannot contain them. */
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

/** Opens links to projects within the launcher. Resolves with false for all other links. */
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
