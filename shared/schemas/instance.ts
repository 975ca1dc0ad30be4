import { boolean, file, list, mapOf, number, oneOf, record, text, textOf, type ValuesOf } from './parts.ts'

/** Launch settings of one instance. A missing one falls back to the global setting. */
const launchSettings = {
  resolution: record({}, { width: number(), height: number(), fullscreen: boolean() }),
  /** Minimum memory in megabytes. 0 leaves it to Java, even if the global setting has an amount. */
  minMemory: number(),
  /** Maximum memory in megabytes, like `minMemory`. */
  maxMemory: number(),
  /** "auto" computes the memory from the number of mods, true uses `minMemory` and `maxMemory`, false leaves it to Java. */
  assignMemory: oneOf(['auto', false, true]),
  /** Additional arguments for Java. */
  vmOptions: list(text()),
  /** Additional arguments for the game. */
  mcOptions: list(text()),
  /** Additional environment variables. They replace global ones of the same name. */
  env: mapOf<string>({}),
  /** Command that the user set in front of the game's command line, such as a program that runs the game. */
  prependCommand: text(),
  /** Command that runs before the game starts. */
  preExecuteCommand: text(),
  showLog: boolean(),
  hideLauncher: boolean(),
  /** Skips the check for missing files before the start. */
  fastLaunch: boolean(),
  disableAuthlibInjector: boolean(),
  disableElybyAuthlib: boolean(),
}
export type InstanceLaunchSettings = Partial<ValuesOf<typeof launchSettings>>
export const LAUNCH_SETTINGS = Object.keys(launchSettings) as (keyof InstanceLaunchSettings)[]

const runtimeVersions = {
  ...record(
    { minecraft: text('') },
    {
      forge: text(''),
      neoForged: text(''),
      liteloader: text(''),
      fabricLoader: text(''),
      quiltLoader: text(''),
      yarn: text(''),
      optifine: text(''),
      labyMod: text(''),
    },
    { minecraft: '', forge: '', liteloader: '' },
  ),
  additionalProperties: text(),
}

/** Modpack or friend from which the instance's files come. */
const upstream = {
  anyOf: [
    record({ type: textOf(['modrinth-modpack']), projectId: text(), versionId: text() }, { sha1: text() }),
    record({ type: textOf(['curseforge-modpack']), modId: number(), fileId: number() }, { sha1: text() }),
    record({ type: textOf(['ftb-modpack']), id: number(), versionId: number() }),
    record({ type: textOf(['peer']), id: text() }),
  ],
}

/** `instance.json` in an instance folder. It does not contain the folder's path, so that the folder can be moved. */
export const InstanceSchema = file(
  {
    lastAccessDate: number(0),
    lastPlayedDate: number(0),
    playtime: number(0),
    creationDate: number(0),
    name: text(''),
    author: text(''),
    description: text(''),
    version: text(''),
    runtime: runtimeVersions,
    url: text(''),
    icon: text(''),
    modpackVersion: text(''),
    fileApi: text(''),
    server: { anyOf: [record({ host: text() }, { port: number() }), { type: 'null' }], default: null },
    tags: list(text(), []),
  },
  {
    ...launchSettings,
    java: text(),
    upstream,
    // The launcher no longer reads these two settings. They are kept in files that have them.
    useLatest: oneOf(['alpha', false, 'release']),
    playTime: number(),
  },
)

/** `instances.json`: instances outside the launcher's default folder, and the selected instance. */
export const InstancesSchema = file({
  selectedInstance: text(''),
  instances: list(text(), []),
})

const fileFields = { path: text(), hashes: mapOf(text()) }
const fileSources = {
  downloads: list(text()),
  curseforge: record({ projectId: number(), fileId: number() }),
  modrinth: record({ projectId: text(), versionId: text() }),
  size: number(),
}
const instanceFile = record(fileFields, fileSources)
const installedFile = record(fileFields, { ...fileSources, original: instanceFile, isOwn: boolean() })

const lock = { version: number(1), upstream, files: list(installedFile), mtime: number() }

/** `instance-lock.json`: the files of the last completed installation. */
export const InstanceLockSchema = file(lock)

/** `.install-profile` and similar files: an installation that has not completed. */
export const InstanceInstallLockSchema = file(
  {
    ...lock,
    finishedPath: list(text()),
    backup: text(),
    workspace: text(),
  },
  {
    // Optional, as older records have no `kind`. Those with files of another player have `isFromFriend` in place of it.
    kind: textOf(['new-game', 'update', 'market', 'friend']),
    isFromFriend: boolean(),
    oldFiles: list(instanceFile),
    untouched: list(text()),
    declined: list(instanceFile),
    missingPath: list(text()),
    edit: record({ runtime: mapOf(text()) }, { modpackVersion: text() }),
  },
)

export const ModGroupSchema = record({ color: text(''), files: list(text(), []) })

/** Ids of the mods in one group, in `shared-mod-group-rules.json`. */
export const GroupRuleSchema = list(text())
