import type { InstanceFile } from './InstanceFile.ts'

/** By what a mod or a pack is known, whatever its version. */
interface ModIdentity {
  /** The projects that it belongs to at the markets. */
  modrinth?: string
  curseforge?: number
  /** Its path without the numbers of its version. */
  name: string
}

export const identifyMod = (file: InstanceFile): ModIdentity => ({
  modrinth: getModrinthProject(file),
  curseforge: file.curseforge?.projectId,
  name: file.path.replace(/[\d.]+/g, ''),
})

/** What no market tells apart counts by its name. */
export function isSameMod(one: ModIdentity, other: ModIdentity): boolean {
  const markets = (['modrinth', 'curseforge'] as const).filter((market) => one[market] && other[market])
  return markets.length > 0 ? markets.some((market) => one[market] === other[market]) : one.name === other.name
}

/** Modpacks only tell where a file is to be had, which names the project. */
export const getModrinthProject = ({ modrinth, downloads = [] }: InstanceFile): string | undefined =>
  modrinth?.projectId ?? downloads.map((url) => MODRINTH_FILE.exec(url)?.[1]).find(Boolean)
const MODRINTH_FILE = /^https:\/\/cdn\.modrinth\.com\/data\/([^/]+)\/versions\//
