import { constants } from 'node:fs'
import { access, chmod, readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { getFullLocale } from '#host/system/getFullLocale'
import { runProgram } from '#host/system/runProgram'
import { JavaPathState } from '#shared/services/JavaService'
import type { LauncherApp, Platform } from '../../core/LauncherApp.ts'
import { isSystemError, missing } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { getPotentialJavaLocations } from './javaLocations.ts'
import { parseJavaVersion, type JavaVersionNumber } from './parseJavaVersion.ts'
import { JAVA_PROXY_CLASS } from './probe/javaProxyClass.ts'

/** A Java that answers needs far less; a broken one may never end. */
const PATIENCE = 30_000

type DataFolder = Pick<LauncherApp, 'appDataPath'>

export interface FoundJava extends JavaVersionNumber {
  path: string
}

/** Runs an executable to learn which Java it is; nothing when it is none, or does not work. */
export async function resolveJava(path: string): Promise<FoundJava | undefined> {
  const { code, errors } = await runProgram(path, ['-version'], { limit: PATIENCE })
  const version = code === 0 ? parseJavaVersion(errors) : undefined
  return version && { path, ...version }
}

/** What the files of a runtime say of its version. It may be right even if the runtime does not work. */
export async function readJavaRelease(path: string): Promise<JavaVersionNumber | undefined> {
  const release = await readFile(join(dirname(dirname(path)), 'release'), 'utf8').catch(() => '')
  const line = /^JAVA_VERSION=.*/m.exec(release)?.[0]
  return line ? parseJavaVersion(line) : undefined
}

/** Looks whether a file can be executed, and makes it executable if need be. */
export async function validateJavaPath(path: string): Promise<JavaPathState> {
  try {
    const stats = await stat(path)
    if (!stats.isFile()) return JavaPathState.Missing
    if (await isExecutable(path)) return JavaPathState.Valid
    // Only for those who may read it already: the file may not be Java at all, but something private.
    await chmod(path, stats.mode | ((stats.mode & 0o444) >> 2))
    return JavaPathState.Valid
  } catch (error) {
    return isSystemError(error, 'ENOENT', 'ENOTDIR') ? JavaPathState.Missing : JavaPathState.NoPermission
  }
}

const isExecutable = (path: string) =>
  access(path, constants.X_OK).then(
    () => true,
    () => false,
  )

/** Tells files apart, whatever paths lead to them; nothing for a missing one. */
export async function getFileId(path: string): Promise<string | undefined> {
  const stats = await stat(path, { bigint: true }).catch(() => undefined)
  return stats && `${stats.dev}/${stats.ino}`
}

/** The paths at which there is something, only the first of those that lead to the same file. */
async function dedupJreExecutables(paths: string[]): Promise<string[]> {
  const ids = await Promise.all(paths.map(getFileId))
  return paths.filter((_, index) => ids[index] && ids.indexOf(ids[index]) === index)
}

/**
 * Finds every Java that works, of the given paths and of those that the system names.
 * @param onFound hears of each as soon as it has answered: one that hangs must not keep the others from the player
 */
export async function scanLocalJava(paths: string[], system: Pick<Platform, 'os'>, onFound: (java: FoundJava) => Promise<void>): Promise<FoundJava[]> {
  const candidates = await dedupJreExecutables([...paths, ...(await getPotentialJavaLocations(system))])
  const look = async (path: string) => {
    const java = await resolveJava(path)
    if (java) await onFound(java)
    return java
  }
  return (await Promise.all(candidates.map(look))).filter((java) => java !== undefined)
}

/** Writes the class that a Java runs to tell its architecture. */
export const ensureClass = ({ appDataPath }: DataFolder) => replaceFile(join(appDataPath, 'JavaProxy.class'), JAVA_PROXY_CLASS)

/** The architecture for which a Java was built. Fails when it cannot run. */
export async function getJavaArch(app: DataFolder, path: string): Promise<string> {
  if (await missing(join(app.appDataPath, 'JavaProxy.class'))) await ensureClass(app)
  // Named, because the environment may lead Java to look for classes elsewhere.
  const args = ['-cp', '.', 'JavaProxy', '-jvm_info']
  const { code, output, errors } = await runProgram(path, args, { cwd: app.appDataPath, env: getFullLocale(), limit: PATIENCE })
  if (code !== 0) throw new Error(`${path} does not run: ${errors || `it ended with code ${code}`}`)
  const { java_arch: bits, os_arch: processor } = JSON.parse(output)
  if (processor === 'aarch64') return 'arm64'
  return { 32: 'x86', 64: 'x64' }[bits as string] ?? bits
}
