import type { CurseforgeFile, CurseforgeMod } from '#shared/market/curseforge'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { readRefusal } from '../../shell/notifications/refusals.ts'

/**
 * Authors on CurseForge can keep a file from all programs but CurseForge's own. Where it lies can be guessed; when that
 * fails, the user gets it only from its page.
 */
export function explainWithheldFile(files: { version: CurseforgeFile; project?: CurseforgeMod }[], error: unknown): unknown {
  const { files: missing, reason = error } = Object(error) as { files?: string[]; reason?: unknown }
  const withheld = files.find(({ version: file }) => !file.downloadUrl && (missing?.some((path) => path.endsWith(`/${file.fileName}`)) ?? true))
  const isRefused = [reason].flat().some((each) => [403, 404].includes(readRefusal(each)?.status ?? 0))
  if (!withheld || !isRefused) return error
  const { version: file, project } = withheld
  const home = project?.links.websiteUrl ?? ''
  const page = isHttpUrl(home) ? `${home}/files/${file.id}` : `https://www.curseforge.com/projects/${file.modId}`
  return new ExplainedFailure('errors.WithheldFile', { file: file.fileName }, page)
}
