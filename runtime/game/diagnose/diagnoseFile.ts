import { stat } from 'node:fs/promises'
import pLimit from 'p-limit'
import type { DiagnoseIssue } from '#shared/services/DiagnoseService'
import { checksum as computeChecksum } from '../../files/checksum.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'

/** Maximum number of files that are read at once, as systems limit the number of open files. */
const limit = pLimit(64)

export interface DiagnoseOptions {
  /** Computes the digest of a file, or returns undefined if the file does not exist. */
  checksum?: (file: string, algorithm: string) => Promise<string | undefined>
  /** When aborted, checks that are still running report no issue. */
  signal?: AbortSignal
}

interface FileToDiagnose extends Pick<DiagnoseIssue, 'file' | 'expectedChecksum' | 'role' | 'hint'> {
  /** Algorithm of the checksum. Default: "sha1". */
  algorithm?: string
}

/** Checks one file. Returns undefined if it is intact. */
export async function diagnoseFile(
  { file, expectedChecksum, role, hint, algorithm = 'sha1' }: FileToDiagnose,
  { checksum = (...args) => limit(computeChecksum, ...args), signal }: DiagnoseOptions = {},
): Promise<DiagnoseIssue | undefined> {
  const receivedChecksum = (expectedChecksum && (await checksum(file, algorithm))) || ''
  if (signal?.aborted || (expectedChecksum && receivedChecksum === expectedChecksum.toLowerCase())) return undefined

  // Most files are intact, so the existence of a file is only checked after a wrong digest.
  const stats = await stat(file).catch(handleOnlyNotFound)
  // Without a digest, only an empty file counts as damaged. On some systems, the size of a folder is 0.
  const isSound = !expectedChecksum && !!stats && (stats.size > 0 || stats.isDirectory())
  if (signal?.aborted || isSound) return undefined
  return { type: stats ? 'corrupted' : 'missing', role, file, expectedChecksum, receivedChecksum, hint }
}
