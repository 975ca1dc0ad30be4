import { boolean, file, list, mapOf, number, oneOf, record, text, textOf, type ValuesOf } from './parts.ts'

/**
 * What a game can say for itself in place of the global launch settings. Without a value, the global one counts. What a new
 * instance has, what an edit changes and what is saved follow from here.
 */
const launchSettings = {
  resolution: record({}, { width: number(), height: number(), fullscreen: boolean() }),
  /** In megabytes; 0 leaves it to Java, whatever amount holds for all games. */
  minMemory: number(),
  /** In megabytes, like `minMemory`. */
  maxMemory: number(),
  /** How memory is given to the game: computed from the number of mods, as set by the user, or left to Java. */
  assignMemory: oneOf(['auto', false, true]),
  /** Further arguments for Java. */
  vmOptions: list(text()),
  /** Further arguments for the game. */
  mcOptions: list(text()),
  /** Environment variables of the game; each stands over the global one of its name. */
  env: mapOf<string>({}),
  /** Put in front of the game's command line. */
  prependCommand: text(),
  /** Run before the game starts. */
  preExecuteCommand: text(),
  showLog: boolean(),
  hideLauncher: boolean(),
  /** Start without looking for missing files. */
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

/** Where the files of an instance came from. */
const upstream = {
  anyOf: [
    record({ type: textOf(['modrinth-modpack']), projectId: text(), versionId: text() }, { sha1: text() }),
    record({ type: textOf(['curseforge-modpack']), modId: number(), fileId: number() }, { sha1: text() }),
    record({ type: textOf(['ftb-modpack']), id: number(), versionId: number() }),
    record({ type: textOf(['peer']), id: text() }),
  ],
}

/** `instance.json` in an instance folder. The folder's path is not in it, so that the folder can be moved. */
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
    // Nothing reads these two any more, but files that have them keep them.
    useLatest: oneOf(['alpha', false, 'release']),
    playTime: number(),
  },
)

/** `instances.json`: the instances outside the launcher's own folder of instances, and the selected one. */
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
const installedFile = record(fileFields, { ...fileSources, original: instanceFile })

const lock = { version: number(1), upstream, files: list(installedFile), mtime: number() }

/** `instance-lock.json`: the files of the last completed install. */
export const InstanceLockSchema = file(lock)

/** `.install-profile` and its like for other kinds: an install that has not completed. */
export const InstanceInstallLockSchema = file(
  {
    ...lock,
    finishedPath: list(text()),
    backup: text(),
    workspace: text(),
  },
  {
    // Records from before they said what they are lack the kind, and those of a friend's files have the mark.
    kind: textOf(['new-game', 'update', 'market', 'friend']),
    isFromFriend: boolean(),
    oldFiles: list(instanceFile),
    untouched: list(text()),
    declined: list(instanceFile),
    missingPath: list(text()),
    edit: record({ runtime: mapOf(text()) }, { modpackVersion: text() }),
  },
)

/** Each value in `mod-groups.json`. */
export const ModGroupSchema = record({ color: text(''), files: list(text(), []) })

/** Each value in `shared-mod-group-rules.json`. */
export const GroupRuleSchema = list(text())
