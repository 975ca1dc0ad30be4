import { LAUNCH_SETTINGS, type InstanceLaunchSettings } from '../schemas/instance.ts'
import type { InstanceUpstream } from './InstanceUpstream.ts'

/** The game and mod loader versions that an instance wants. An empty text means that the loader is absent. */
export interface RuntimeVersions {
  minecraft: string
  forge?: string
  liteloader?: string
  fabricLoader?: string
  /** The Fabric mappings, such as "1.15.1+build.14". */
  yarn?: string
  /** Such as "HD_U_F1_pre6". */
  optifine?: string
  quiltLoader?: string
  neoForged?: string
  labyMod?: string
}

export type GameResolution = NonNullable<InstanceLaunchSettings['resolution']>
export type AssignMemory = NonNullable<InstanceLaunchSettings['assignMemory']>

/** A game server to join as soon as the game has started. */
export interface GameServerAddress {
  host: string
  port?: number
}

/** What `instance.json` in an instance folder holds. */
export interface InstanceData extends InstanceLaunchSettings {
  name: string
  author: string
  description: string
  runtime: RuntimeVersions
  /** The installed version to launch; found by `runtime` when empty. */
  version: string
  /** The Java executable that the user chose; empty for an automatic choice. */
  java?: string
  server?: GameServerAddress | null
  url: string
  icon: string
  modpackVersion: string
  /** Where the instance's file list is exchanged with others. */
  fileApi: string
  tags: string[]
  /** Where the instance's files came from. */
  upstream?: InstanceUpstream
  /** Milliseconds since 1970, like every date here. */
  creationDate: number
  lastAccessDate: number
  lastPlayedDate: number
  /** In milliseconds. */
  playtime: number
}

/** A game folder with settings of its own. */
export interface Instance extends InstanceData {
  /** The absolute path of the folder; it identifies the instance. */
  path: string
}

/** A new record with every key in place; keys without a value follow the global settings. */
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
