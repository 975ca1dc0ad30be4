import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceInstallProblem } from '#shared/services/InstanceInstallService'

/** A file whose content is not what it should be. */
interface BlockingFile {
  file: InstanceFile
  expect: string
  actual: string
}

/** What keeps the files of an instance from being installed. */
export interface ResumeProblems {
  /** The digests that did not match. */
  key: string
  /** How often in a row the same digests did not match: then they are probably wrong themselves. */
  count: number
  files: BlockingFile[]
  /** A file that is missing in its archive. */
  missingEntry?: string
}

const NONE: ResumeProblems = { key: '', count: 0, files: [] }

/** Takes in how the next attempt has ended. */
export function countProblems(before: ResumeProblems = NONE, problems: InstanceInstallProblem[] = []): ResumeProblems {
  const missingEntry = problems.find((problem) => problem.name === 'UnpackZipFileNotFoundError')?.file
  const mismatches = problems.filter((problem) => problem.name === 'ChecksumNotMatchError')
  const key = mismatches.map(({ expect }) => expect).join()
  if (!key) return { ...NONE, missingEntry }
  if (key === before.key) return { ...before, count: before.count + 1, missingEntry }
  const files = mismatches.flatMap(({ file, expect, actual }) => (file ? [{ file, expect, actual }] : []))
  return { key, count: 1, files, missingEntry }
}
