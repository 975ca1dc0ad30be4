import type { StoreCategory } from '../StoreItem.ts'
import type { StoreGame } from './useGameChoice.ts'

export interface StoreProjectView {
  id: string
  title: string
  iconUrl: string
  description: string
  /** URL of the modpack's page at its market. */
  url: string
  categories: StoreCategory[]
  downloads: number
  follows: number
  createDate: string | number
  updateDate: string | number
  links: { url: string; name: string }[]
  info: { icon?: string; name: string; value: string }[]
  /** Description of the modpack as HTML from its author, which only `ForeignText` may show. Undefined while it is loading. */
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

export interface StoreProjectGame extends StoreGame {
  /** Id of the modpack's version that the instance has now. */
  version: string
  /** Whether the user has come to change the version of this instance. */
  isWanted: boolean
}

/** An instance that can be changed to a version. `text` says whether that is an update or a downgrade. */
export interface StoreGameUpdate extends StoreGame {
  text: string
}

export interface StoreDependency {
  title: string
  description: string
  icon: string
  href: string
}

export interface StoreVersionDetail {
  version: StoreProjectVersion
  /** Changelog as HTML from the modpack's author, which only `ForeignText` may show. */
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
