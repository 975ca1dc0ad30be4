import type { CurseforgeMod } from '#shared/market/curseforge'
import { isHttpUrl } from '#shared/util/isHttpUrl'

/** Where a person gets a file of CurseForge. The page of its project has to do when nothing is known of that. */
export function getFilePage(projectId: number, fileId: number, project?: CurseforgeMod): string {
  const home = project?.links.websiteUrl ?? ''
  return isHttpUrl(home) ? `${home}/files/${fileId}` : `https://www.curseforge.com/projects/${projectId}`
}
