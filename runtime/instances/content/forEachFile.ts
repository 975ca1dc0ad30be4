import { basename } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'

/**
 * Does the work for all files side by side, also when it fails for some of them.
 * Then fails with one error that names each of those and the reason.
 */
export async function forEachFile<Result>(
  files: string[],
  work: (file: string) => Promise<Result>,
  { name, ...properties }: { name: string; domain: string },
): Promise<Result[]> {
  const results = await Promise.allSettled(files.map(work))
  const failures = results.flatMap((result, index) =>
    result.status === 'rejected' ? [{ file: files[index]!, error: result.reason as Error }] : [])
  if (failures.length > 0) {
    const message = failures.map(({ file, error }) => `${basename(file)}: ${error.message}`).join('\n')
    throw new AnyError(name, message, { cause: failures[0]!.error }, { ...properties, files: failures.map(({ file }) => file) })
  }
  return results.map((result) => (result as PromiseFulfilledResult<Result>).value)
}
