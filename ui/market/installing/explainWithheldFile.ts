import type { CurseforgeFile, CurseforgeMod } from '#shared/market/curseforge'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { readRefusal } from '../../shell/notifications/refusals.ts'
import { getFilePage } from './getFilePage.ts'

/**
 * Authors on CurseForge can withhold files from other programs. The launcher then guesses the URL; if that fails, the error links
 * to the file's page.
 */
export function explainWithheldFile(files: { version: CurseforgeFile; project?: CurseforgeMod }[], error: unknown): unknown {
  const { files: missing, reason = error } = Object(error) as { files?: string[]; reason?: unknown }
  const withheld = files.find(({ version: file }) => !file.downloadUrl && (missing?.some((path) => path.endsWith(`/${file.fileName}`)) ?? true))
  const isRefused = [reason].flat().some((each) => [403, 404].includes(readRefusal(each)?.status ?? 0))
  if (!withheld || !isRefused) return error
  const { version: file, project } = withheld
  return new ExplainedFailure('errors.WithheldFile', { file: file.fileName }, getFilePage(file.modId, file.id, project))
}
