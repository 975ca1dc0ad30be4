import type { CurseforgeMod } from '#shared/market/curseforge'
import { isHttpUrl } from '#shared/util/isHttpUrl'

/** URL of a file's page on CurseForge. Without `project`, that of the project's page. */
export function getFilePage(projectId: number, fileId: number, project?: CurseforgeMod): string {
  const home = project?.links.websiteUrl ?? ''
  return isHttpUrl(home) ? `${home}/files/${fileId}` : `https://www.curseforge.com/projects/${projectId}`
}
