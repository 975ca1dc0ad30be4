import type { CurseforgeFile, CurseforgeMod } from '#shared/market/curseforge'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { readRefusal } from '../../shell/notifications/refusals.ts'
import { getFilePage } from './getFilePage.ts'

/**
 * Explains why a file could not be installed that its author has withheld from other programs on CurseForge. The launcher has then
 * guessed the file's URL in vain, so the new error links to the file's page. Other errors are returned unchanged.
 */
export function explainWithheldFile(files: { version: CurseforgeFile; project?: CurseforgeMod }[], error: unknown): unknown {
  const { files: missing, reason = error } = Object(error) as { files?: string[]; reason?: unknown }
  const withheld = files.find(({ version: file }) => !file.downloadUrl && (missing?.some((path) => path.endsWith(`/${file.fileName}`)) ?? true))
  const isRefused = [reason].flat().some((each) => [403, 404].includes(readRefusal(each)?.status ?? 0))
  if (!withheld || !isRefused) return error
  const { version: file, project } = withheld
  return new ExplainedFailure('errors.WithheldFile', { file: file.fileName }, getFilePage(file.modId, file.id, project))
}
