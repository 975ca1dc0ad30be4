import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceInstallProblem } from '#shared/services/InstanceInstallService'

interface BlockingFile {
  file: InstanceFile
  expect: string
  actual: string
}

export interface ResumeProblems {
  /** Expected digests of the downloaded files that did not match. Identifies a repeated failure. */
  key: string
  /** Number of installation attempts in a row with the same wrong files. */
  count: number
  files: BlockingFile[]
  /** Name of a file that is missing in the archive that should contain it. */
  missingEntry?: string
}

const NONE: ResumeProblems = { key: '', count: 0, files: [] }

/** Returns the problems of an installation after another attempt. */
export function countProblems(before: ResumeProblems = NONE, problems: InstanceInstallProblem[] = []): ResumeProblems {
  const missingEntry = problems.find((problem) => problem.name === 'UnpackZipFileNotFoundError')?.file
  const mismatches = problems.filter((problem) => problem.name === 'ChecksumNotMatchError')
  const key = mismatches.map(({ expect }) => expect).join()
  if (!key) return { ...NONE, missingEntry }
  if (key === before.key) return { ...before, count: before.count + 1, missingEntry }
  const files = mismatches.flatMap(({ file, expect, actual }) => (file ? [{ file, expect, actual }] : []))
  return { key, count: 1, files, missingEntry }
}
