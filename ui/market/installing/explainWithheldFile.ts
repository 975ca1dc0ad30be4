import type { CurseforgeFile, CurseforgeMod } from '#shared/market/curseforge'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { readRefusal } from '../../shell/notifications/refusals.ts'
import { getFilePage } from './getFilePage.ts'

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
  return new ExplainedFailure('errors.WithheldFile', { file: file.fileName }, getFilePage(file.modId, file.id, project))
}
