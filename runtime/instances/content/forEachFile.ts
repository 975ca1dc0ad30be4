import { basename } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'

/**
 * Does the work for all files side by side, also when it fails for some of them.
 * Then fails with one error that names each of those and the reason. If the system gave the same for all, the error has its code.
 */
export async function forEachFile<Result>(
  files: string[],
  work: (file: string) => Promise<Result>,
  { name, ...properties }: { name: string; domain: string },
): Promise<Result[]> {
  const results = await Promise.allSettled(files.map(work))
  const failures = results.flatMap((result, index) => (result.status === 'rejected' ? [{ file: files[index]!, error: result.reason as Error }] : []))
  if (failures.length > 0) {
    const message = failures.map(({ file, error }) => `${basename(file)}: ${error.message}`).join('\n')
    const codes = new Set(failures.map(({ error }) => (error as NodeJS.ErrnoException).code))
    const code = codes.size === 1 ? [...codes][0] : undefined
    throw new InternalError(name, message, { cause: failures[0]!.error }, { ...properties, files: failures.map(({ file }) => file), code })
  }
  return results.map((result) => (result as PromiseFulfilledResult<Result>).value)
}
