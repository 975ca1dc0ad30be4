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

/** Timeout for one run of a Java, in ms. A broken one may never exit. */
const PATIENCE = 30_000

type DataFolder = Pick<LauncherApp, 'appDataPath'>

export interface FoundJava extends JavaVersionNumber {
  path: string
}

/** Runs an executable to find its Java version. Undefined if it is no Java, or does not work. */
export async function resolveJava(path: string): Promise<FoundJava | undefined> {
  const { code, errors } = await runProgram(path, ['-version'], { limit: PATIENCE })
  const version = code === 0 ? parseJavaVersion(errors) : undefined
  return version && { path, ...version }
}

/** Reads a Java's version from the file "release" of its runtime, without running it. */
export async function readJavaRelease(path: string): Promise<JavaVersionNumber | undefined> {
  const release = await readFile(join(dirname(dirname(path)), 'release'), 'utf8').catch(() => '')
  const line = /^JAVA_VERSION=.*/m.exec(release)?.[0]
  return line ? parseJavaVersion(line) : undefined
}

/** Checks that a file can be executed, and makes it executable if necessary. */
export async function validateJavaPath(path: string): Promise<JavaPathState> {
  try {
    const stats = await stat(path)
    if (!stats.isFile()) return JavaPathState.Missing
    if (await isExecutable(path)) return JavaPathState.Valid
    // Only users who can read the file may execute it: the chosen file may be private, and no Java at all.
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

/** Device and inode of a file, to recognise it under several paths. Undefined if the file is missing. */
export async function getFileId(path: string): Promise<string | undefined> {
  const stats = await stat(path, { bigint: true }).catch(() => undefined)
  return stats && `${stats.dev}/${stats.ino}`
}

/** Drops paths without a file, and all but the first of several paths to the same file. */
async function dedupJreExecutables(paths: string[]): Promise<string[]> {
  const ids = await Promise.all(paths.map(getFileId))
  return paths.filter((_, index) => ids[index] && ids.indexOf(ids[index]) === index)
}

/**
 * Finds every working Java, among the given paths and those from `getPotentialJavaLocations`.
 * @param onFound called as soon as a Java has answered, so that one that hangs does not delay the others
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

/** Writes the class with which `getJavaArch` determines a Java's architecture. */
export const ensureClass = ({ appDataPath }: DataFolder) => replaceFile(join(appDataPath, 'JavaProxy.class'), JAVA_PROXY_CLASS)

/** Processor architecture for which a Java is built. Throws if the Java does not run. */
export async function getJavaArch(app: DataFolder, path: string): Promise<string> {
  if (await missing(join(app.appDataPath, 'JavaProxy.class'))) await ensureClass(app)
  // The class path is explicit, as the environment variable CLASSPATH may lead elsewhere.
  const args = ['-cp', '.', 'JavaProxy', '-jvm_info']
  const { code, output, errors } = await runProgram(path, args, { cwd: app.appDataPath, env: getFullLocale(), limit: PATIENCE })
  if (code !== 0) throw new Error(`${path} does not run: ${errors || `it ended with code ${code}`}`)
  const { java_arch: bits, os_arch: processor } = JSON.parse(output)
  if (processor === 'aarch64') return 'arm64'
  return { 32: 'x86', 64: 'x64' }[bits as string] ?? bits
}
