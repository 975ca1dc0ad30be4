import { AnyError } from '#shared/exceptions/AnyError'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { isSystemError } from '../../files/presence.ts'

/**
 * The Java runtimes that may run an installer's programs, the best first: the one that was named, then those that the game
 * itself asks for, then all others.
 */
export function chooseInstallerJavas(known: readonly JavaRecord[], majorVersion: number, named?: string): string[] {
  const valid = known.filter((java) => java.valid)
  const fitting = valid.filter((java) => java.majorVersion === majorVersion)
  return [...new Set([...(named ? [named] : []), ...[...fitting, ...valid].map(({ path }) => path)])]
}

/** Runs something with one Java after another, for as long as it is the Java that is to blame. */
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

/** It knows too few of today's certificates, is older than the program, or cannot be started. */
export function isFaultOfJava(error: unknown): boolean {
  return (
    /sun\.security\.validator\.ValidatorException|UnsupportedClassVersionError/.test((error as Error).message) ||
    (isSystemError(error, 'ENOENT', 'EACCES', 'EPERM', 'UNKNOWN') && !!error.syscall?.startsWith('spawn'))
  )
}
