import { stat } from 'node:fs/promises'
import type { DiagnoseIssue } from '#shared/services/DiagnoseService'
import { handleOnlyNotFound } from '../files/presence.ts'
import { checksum as computeChecksum } from '../game/checksum.ts'

export interface DiagnoseOptions {
  /** Computes a digest; nothing when the file does not exist. */
  checksum?: (file: string, algorithm: string) => Promise<string | undefined>
  /** Once aborted, the checks that have not ended find nothing. */
  signal?: AbortSignal
}

export interface FileToDiagnose extends Pick<DiagnoseIssue, 'file' | 'expectedChecksum' | 'role' | 'hint'> {
  /** The kind of the checksum; "sha1" when left out. */
  algorithm?: string
}

/** What is wrong with a file, or nothing when it is sound. */
export async function diagnoseFile(
  { file, expectedChecksum, role, hint, algorithm = 'sha1' }: FileToDiagnose,
  { checksum = computeChecksum, signal }: DiagnoseOptions = {},
): Promise<DiagnoseIssue | undefined> {
  const issue = { role, file, expectedChecksum, receivedChecksum: '', hint }

  const stats = await stat(file).catch(handleOnlyNotFound)
  if (signal?.aborted) return undefined
  if (!stats) return { type: 'missing', ...issue }
  if (!expectedChecksum) return stats.size === 0 ? { type: 'corrupted', ...issue } : undefined

  const receivedChecksum = (await checksum(file, algorithm)) ?? ''
  if (signal?.aborted || receivedChecksum === expectedChecksum.toLowerCase()) return undefined
  return { type: 'corrupted', ...issue, receivedChecksum }
}
