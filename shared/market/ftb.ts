// What Feed The Beast tells of its modpacks.

export interface FTBModpackManifest {
  id: number
  name: string
  synopsis: string
  description: string
  /** The picture of type "square" is the icon. */
  art: { type: string; url: string }[]
  authors: { id: number; name: string }[]
  installs: number
  plays: number
  /** In seconds since 1970, like `refreshed`. */
  released: number
  refreshed: number
  tags: { id: number; name: string }[]
  versions: { id: number; name: string; type: string }[]
}

export interface FTBVersionManifest {
  id: number
  name: string
  type: string
  /** The id of the modpack. */
  parent: number
  /** Where the changelog is to be had. */
  changelog: string
  /** The game, the mod loader and the Java that it runs on. */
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

/** A version of a modpack with what is known of the modpack itself. */
export type CachedFTBModpackVersion = FTBVersionManifest & { iconUrl: string; projectName: string; authors: { name: string }[] }
