import { LAUNCH_SETTINGS, type InstanceLaunchSettings } from '../schemas/instance.ts'
import type { InstanceUpstream } from './InstanceUpstream.ts'

/** Versions of the game and its mod loaders. An empty text means that the instance lacks the loader. */
export interface RuntimeVersions {
  minecraft: string
  forge?: string
  liteloader?: string
  fabricLoader?: string
  /** Version of the Fabric mappings, such as "1.15.1+build.14". */
  yarn?: string
  /** Version of OptiFine, such as "HD_U_F1_pre6". */
  optifine?: string
  quiltLoader?: string
  neoForged?: string
  labyMod?: string
}

export type GameResolution = NonNullable<InstanceLaunchSettings['resolution']>
export type AssignMemory = NonNullable<InstanceLaunchSettings['assignMemory']>

/** Server that the game joins as soon as it has started. */
export interface GameServerAddress {
  host: string
  port?: number
}

/** Content of `instance.json` in an instance folder. */
export interface InstanceData extends InstanceLaunchSettings {
  name: string
  author: string
  description: string
  runtime: RuntimeVersions
  /** Id of the installed game version to launch. Empty: the one that matches `runtime`. */
  version: string
  /** Path of the Java executable that the user chose. Empty: the launcher chooses. */
  java?: string
  server?: GameServerAddress | null
  url: string
  icon: string
  modpackVersion: string
  /** URL of a server for the instance's list of files. Only stored, not used. */
  fileApi: string
  tags: string[]
  upstream?: InstanceUpstream
  /** Time at which the instance was created, in ms since 1970, like the next two. */
  creationDate: number
  lastAccessDate: number
  lastPlayedDate: number
  /** Time for which the instance has been played in total, in ms. */
  playtime: number
}

export interface Instance extends InstanceData {
  /** Absolute path of the instance folder, which is also the instance's id. */
  path: string
}

/** Creates an instance with every property. Its launch settings are undefined, so that the global ones apply. */
export function createTemplate(): Instance {
  return {
    ...Object.fromEntries(LAUNCH_SETTINGS.map((name) => [name, undefined])),
    path: '',
    name: '',
    url: '',
    icon: '',
    runtime: {
      minecraft: '',
      forge: '',
      liteloader: '',
      fabricLoader: '',
      yarn: '',
      optifine: '',
      quiltLoader: '',
      neoForged: '',
      labyMod: '',
    },
    java: '',
    version: '',
    server: null,
    author: '',
    description: '',
    lastAccessDate: -1,
    creationDate: -1,
    modpackVersion: '',
    fileApi: '',
    tags: [],
    upstream: undefined,
    lastPlayedDate: 0,
    playtime: 0,
  }
}
