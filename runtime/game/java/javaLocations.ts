import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { delimiter, isAbsolute, join } from 'node:path'
import { runProgram } from '#host/system/runProgram'
import type { Platform } from '../../core/LauncherApp.ts'

type System = Pick<Platform, 'os'>

/** Path of the executable in a runtime that the launcher has installed. */
export function getJavaExeFilePath(folder: string, system: System): string {
  // On macOS, the game's own runtimes are bundles. Those of Zulu have links into their bundle.
  const isBundle = system.os === 'osx' && !folder.endsWith('zulu')
  return getExecutable(isBundle ? join(folder, 'jre.bundle/Contents/Home') : folder, system)
}

const getExecutable = (home: string, { os }: System) => join(home, 'bin', os === 'windows' ? 'java.exe' : 'java')

/** Paths of Java from JAVA_HOME, PATH and the Windows registry. Some may not exist. */
export async function getPotentialJavaLocations(system: System): Promise<string[]> {
  const { JAVA_HOME } = process.env
  const locations = JAVA_HOME ? [getExecutable(JAVA_HOME, system)] : []
  if (system.os === 'windows') {
    locations.push(...(await readRegistry()), ...listOnPath('java.exe'))
  } else {
    if (system.os === 'osx') locations.push('/Library/Internet Plug-Ins/JavaAppletPlugin.plugin/Contents/Home/bin/java')
    locations.push(...listOnPath('java'))
  }
  return [...new Set(locations)].filter(Boolean)
}

/** Paths of Java in the folders that the installers of common vendors use. */
export async function getCommonJavaLocations({ os }: System): Promise<string[]> {
  const folders = {
    windows: [getMojangJavaPaths, getOracleJavaPaths, getOpenJdkPaths, getZuluJdkPath],
    osx: [getJavaPathsOSX],
    linux: [getJavaPathsLinux, getJavaPathsLinuxSDK],
  }
  return (await Promise.all(folders[os].map((getPaths) => getPaths()))).flat()
}

const getMojangJavaPaths = () => {
  const system = process.arch === 'ia32' ? 'windows-x86' : 'windows-x64'
  return list('C:\\Program Files (x86)\\Minecraft Launcher\\runtime', (name) => `${name}\\${system}\\${name}\\bin\\java.exe`)
}
const getOracleJavaPaths = () => list('C:\\Program Files\\Java', (name) => `${name}\\bin\\java.exe`)
const getOpenJdkPaths = () => list('C:\\Program Files\\AdoptOpenJDK', (name) => `${name}\\bin\\java.exe`)
const getZuluJdkPath = () => list('C:\\Program Files\\Zulu', (name) => `${name}\\bin\\java.exe`)
const getJavaPathsLinux = () => list('/usr/lib/jvm', (name) => `${name}/bin/java`)
const getJavaPathsLinuxSDK = () => list(join(homedir(), '.sdkman/candidates/java'), (name) => `${name}/bin/java`)
const getJavaPathsOSX = () => list('/Library/Java/JavaVirtualMachines', (name) => `${name}/Contents/Home/bin/java`)

async function list(folder: string, getPath: (name: string) => string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.map((name) => join(folder, getPath(name)))
}

/** Searches PATH without the program `where`, which prints in the console's code page: that breaks paths with non-English letters. */
function listOnPath(program: string): string[] {
  const folders = (process.env.PATH ?? '').replaceAll('"', '').split(delimiter)
  return folders.filter((folder) => isAbsolute(folder)).map((folder) => join(folder, program))
}

/** Executables of the Java installations that the Windows registry lists. */
async function readRegistry(): Promise<string[]> {
  const { output } = await runProgram('REG', ['QUERY', 'HKEY_LOCAL_MACHINE\\Software\\JavaSoft\\', '/s', '/v', 'JavaHome'])
  // A value looks like "    JavaHome    REG_SZ    C:\Program Files\Java\jre". Lines without leading spaces are names of keys.
  const homes = output
    .split(/\r?\n/)
    .filter((line) => line.startsWith(' '))
    .map((line) => line.split('    ')[3])
  return homes.filter((home) => home !== undefined).map((home) => `${home}\\bin\\java.exe`)
}
