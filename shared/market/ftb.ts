// Types of Feed The Beast's answers about its modpacks.

export interface FTBModpackManifest {
  id: number
  name: string
  synopsis: string
  description: string
  /** Pictures of the modpack. The one of type "square" is the icon. */
  art: { type: string; url: string }[]
  authors: { id: number; name: string }[]
  installs: number
  plays: number
  /** Time at which the modpack was released, in seconds since 1970, like `refreshed`. */
  released: number
  refreshed: number
  tags: { id: number; name: string }[]
  versions: { id: number; name: string; type: string }[]
}

export interface FTBVersionManifest {
  id: number
  name: string
  type: string
  /** Id of the modpack to which the version belongs. */
  parent: number
  /** URL of the changelog. */
  changelog: string
  /** The game, the mod loader and the Java runtime that this version of the modpack needs. */
  targets: { name: string; type: string; version: string }[]
  files: {
    path: string
    name: string
    sha1: string
    size: number
    url?: string
    curseforge?: { project: number; file: number }
  }[]
}

/** A version of a modpack, with data of the modpack itself. */
export type CachedFTBModpackVersion = FTBVersionManifest & { iconUrl: string; projectName: string; authors: { name: string }[] }
