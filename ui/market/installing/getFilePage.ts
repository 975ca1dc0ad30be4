import type { CurseforgeMod } from '#shared/market/curseforge'
import { isHttpUrl } from '#shared/util/isHttpUrl'

/** URL of a file's page on CurseForge, or of its project's page when `project` is missing. */
export function getFilePage(projectId: number, fileId: number, project?: CurseforgeMod): string {
  const home = project?.links.websiteUrl ?? ''
  return isHttpUrl(home) ? `${home}/files/${fileId}` : `https://www.curseforge.com/projects/${projectId}`
}
