import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { ProjectNames } from './NeedsMarket.ts'

/** Markets and mods write the same name in different ways, such as "cloth-config" and "Cloth Config". */
export const toPlainName = (name = '') => name.toLowerCase().replace(/[\s_-]/g, '')

/**
 * The files that a game has of a project. Authors may give each market a build of its own, and two copies of a library keep
 * the game from starting: so a mod that this market does not know counts by its name.
 */
export function findInstalled<File extends ProjectFile & { modId?: string; name?: string }>(
  files: File[],
  market: 'modrinth' | 'curseforge',
  { id, slug, title }: { id: string } & Partial<ProjectNames>,
): File[] {
  const names = [slug, title].map(toPlainName).filter(Boolean)
  return files.filter(({ modId, name, [market]: identity }) =>
    identity ? `${identity.projectId}` === id : modId && [modId, name].some((each) => names.includes(toPlainName(each))),
  )
}
