import { AnyError } from '#shared/exceptions/AnyError'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { isSystemError } from '../../files/presence.ts'

/** Java runtimes for an installer: first `named`, then those with the major version that the game needs, then the others. */
export function chooseInstallerJavas(known: readonly JavaRecord[], majorVersion: number, named?: string): string[] {
  const valid = known.filter((java) => java.valid)
  const fitting = valid.filter((java) => java.majorVersion === majorVersion)
  return [...new Set([...(named ? [named] : []), ...[...fitting, ...valid].map(({ path }) => path)])]
}

/** Tries one Java after another, until an attempt succeeds or fails for a reason other than Java. */
export async function tryJavas<Result>(javas: string[], run: (java: string) => Promise<Result>): Promise<Result> {
  let failure: unknown = new AnyError('ForgeInstallError', 'No valid java found!')
  for (const java of javas) {
    try {
      return await run(java)
    } catch (error) {
      if (!isFaultOfJava(error)) throw error
      failure = error
    }
  }
  throw failure
}

/** Whether an error comes from the Java runtime: it is too old, lacks current root certificates, or does not start. */
export function isFaultOfJava(error: unknown): boolean {
  return (
    /sun\.security\.validator\.ValidatorException|UnsupportedClassVersionError/.test((error as Error).message) ||
    (isSystemError(error, 'ENOENT', 'EACCES', 'EPERM', 'UNKNOWN') && !!error.syscall?.startsWith('spawn'))
  )
}
