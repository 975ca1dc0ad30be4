import type { StoreCategory } from '../StoreItem.ts'
import type { StoreGame } from './useGameChoice.ts'

/** A modpack on its page, whichever market has it. */
export interface StoreProjectView {
  id: string
  title: string
  iconUrl: string
  description: string
  /** The modpack's page at its market. */
  url: string
  categories: StoreCategory[]
  downloads: number
  follows: number
  createDate: string | number
  updateDate: string | number
  links: { url: string; name: string }[]
  info: { icon?: string; name: string; value: string }[]
  /** Written elsewhere: only `ForeignText` may show it. Absent until it arrives. */
  htmlDescription: string | undefined
  gallery: { url: string; rawUrl?: string; description: string }[]
}

export interface StoreProjectVersion {
  id: string
  name: string
  version_type: string
  game_versions: string[]
  loaders: string[]
}

/** A game that was made of a modpack. */
export interface StoreProjectGame extends StoreGame {
  /** The id of the version that it has. */
  version: string
  /** Whether the user has come to give this game another version. */
  isWanted: boolean
}

/** A game that can be brought to a version. `text` says whether that is a newer one. */
export interface StoreGameUpdate extends StoreGame {
  text: string
}

/** What a version needs, or is made of. */
export interface StoreDependency {
  title: string
  description: string
  icon: string
  href: string
}

export interface StoreVersionDetail {
  version: StoreProjectVersion
  /** Written elsewhere, as HTML. */
  changelog: string
  dependencies: StoreDependency[]
}

export interface StoreMember {
  id: string
  name: string
  avatar: string
  role: string
  url?: string
}
