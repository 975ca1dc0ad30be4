import type { LaunchArgument, ResolvedLibrary } from '#shared/versions/ResolvedVersion'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { parseJson } from '../../files/parseJson.ts'
import { resolveLibraries } from './libraries.ts'
import { getPlatform, type Platform } from './platform.ts'
import { checkAllowed } from './rules.ts'

/** Version file in the current format, with the libraries and JVM arguments for one platform. */
export interface NormalizedVersion extends Omit<VersionManifest, 'libraries' | 'arguments'> {
  libraries: ResolvedLibrary[]
  arguments: { jvm: LaunchArgument[]; game: LaunchArgument[] }
  /** Path of the game data folder. */
  minecraftDirectory: string
  /** Whether this file's arguments replace all inherited ones, as those of the old format are complete. */
  replace: boolean
}

/** JVM arguments for versions up to 1.12, whose files have none. */
const DEFAULT_JVM_ARGUMENTS: LaunchArgument[] = [
  {
    // Some graphics drivers for Windows recognise the game by this name, and optimise for it.
    rules: [{ action: 'allow', os: { name: 'windows' } }],
    value: '-XX:HeapDumpPath=MojangTricksIntelDriversForPerformance_javaw.exe_minecraft.exe.heapdump',
  },
  {
    // Old Java runtimes do not recognise Windows 10.
    rules: [{ action: 'allow', os: { name: 'windows', version: '^10\\.' } }],
    value: ['-Dos.name=Windows 10', '-Dos.version=10.0'],
  },
  '-Djava.library.path=${natives_directory}',
  '-Dminecraft.launcher.brand=${launcher_name}',
  '-Dminecraft.launcher.version=${launcher_version}',
  '-cp',
  '${classpath}',
]

export function normalizeVersionJson(text: string, root: string, platform: Platform = getPlatform()): NormalizedVersion {
  const manifest: VersionManifest = parseJson(text)
  const { arguments: given, minecraftArguments } = manifest
  const jvm = given ? (given.jvm ?? []) : DEFAULT_JVM_ARGUMENTS
  const game = given ? (given.game ?? []) : (minecraftArguments?.split(' ') ?? [])
  return {
    ...manifest,
    libraries: resolveLibraries(manifest.libraries ?? [], platform),
    arguments: { jvm: jvm.filter((entry) => isForPlatform(entry, platform)), game },
    minecraftDirectory: root,
    replace: !given && !!minecraftArguments,
  }
}

/** Keeps arguments that depend on features of a launch: these are evaluated when the command line is built. */
function isForPlatform(entry: LaunchArgument, platform: Platform): boolean {
  if (typeof entry === 'string' || !entry.rules || entry.rules.some((rule) => rule.features)) return true
  return checkAllowed(entry.rules, platform)
}
