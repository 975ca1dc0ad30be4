import { stat } from 'node:fs/promises'
import pLimit from 'p-limit'
import type { DiagnoseIssue } from '#shared/services/DiagnoseService'
import { checksum as computeChecksum } from '../../files/checksum.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'

/** Systems limit how many files a program may have open. */
const limit = pLimit(64)

export interface DiagnoseOptions {
  /** Computes a digest; nothing when the file does not exist. Called for all files at once. */
  checksum?: (file: string, algorithm: string) => Promise<string | undefined>
  /** Once aborted, the checks that have not ended find nothing. */
  signal?: AbortSignal
}

interface FileToDiagnose extends Pick<DiagnoseIssue, 'file' | 'expectedChecksum' | 'role' | 'hint'> {
  /** The kind of the checksum; "sha1" when left out. */
  algorithm?: string
}

/** What is wrong with a file, or nothing when it is sound. */
export async function diagnoseFile(
  { file, expectedChecksum, role, hint, algorithm = 'sha1' }: FileToDiagnose,
  { checksum = (...args) => limit(computeChecksum, ...args), signal }: DiagnoseOptions = {},
): Promise<DiagnoseIssue | undefined> {
  const receivedChecksum = (expectedChecksum && (await checksum(file, algorithm))) || ''
  if (signal?.aborted || (expectedChecksum && receivedChecksum === expectedChecksum.toLowerCase())) return undefined

  // Most files are sound: only now is it worth looking whether this one is there at all.
  const stats = await stat(file).catch(handleOnlyNotFound)
  // Some systems give a folder no size.
  const isSound = !expectedChecksum && !!stats && (stats.size > 0 || stats.isDirectory())
  if (signal?.aborted || isSound) return undefined
  return { type: stats ? 'corrupted' : 'missing', role, file, expectedChecksum, receivedChecksum, hint }
}
