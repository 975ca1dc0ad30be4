import { basename } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'

/**
 * Runs `work` for all files at once, and also finishes the others if one fails. Then rejects with one error that names each
 * failed file and its reason, and has the system error code if it is the same for all.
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
