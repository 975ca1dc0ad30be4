// What Modrinth answers, as far as the launcher reads it.

export type ModrinthProjectType = 'mod' | 'modpack' | 'resourcepack' | 'shader' | 'datapack' | 'plugin'

/** Whether a project runs in a place, the game or a server. */
type ModrinthSideSupport = 'required' | 'optional' | 'unsupported' | 'unknown'

interface ModrinthGalleryImage {
  url: string
  /** The picture in its full size. */
  raw_url?: string
  featured: boolean
  title?: string | null
  description?: string | null
  created: string
  ordering?: number
}

export interface ModrinthProject {
  id: string
  slug: string
  project_type: ModrinthProjectType
  /** "approved", "archived" … */
  status?: string
  title: string
  /** One or two sentences. */
  description: string
  /** The long description, in markdown. */
  body: string
  icon_url?: string | null
  categories: string[]
  additional_categories?: string[]
  loaders: string[]
  game_versions: string[]
  client_side: ModrinthSideSupport
  server_side: ModrinthSideSupport
  downloads: number
  followers: number
  license?: { id: string; name: string; url?: string | null }
  gallery: ModrinthGalleryImage[]
  published: string
  updated: string
  /** The ids of all versions, the oldest first. */
  versions?: string[]
  team?: string
  issues_url?: string | null
  source_url?: string | null
  wiki_url?: string | null
  discord_url?: string | null
  donation_urls?: { id: string; platform: string; url: string }[]
}

/** A project as the search lists it. */
export interface ModrinthSearchHit {
  project_id: string
  project_type: ModrinthProjectType
  slug: string
  title: string
  description: string
  author: string
  icon_url?: string | null
  categories: string[]
  display_categories?: string[]
  /** The game versions that it runs on. */
  versions: string[]
  client_side: ModrinthSideSupport
  server_side: ModrinthSideSupport
  downloads: number
  follows: number
  date_created: string
  date_modified: string
  license?: string
  /** The addresses of its pictures. */
  gallery: string[]
}

export interface ModrinthSearchResult {
  hits: ModrinthSearchHit[]
  offset: number
  limit: number
  total_hits: number
}

export interface ModrinthVersionFile {
  filename: string
  url: string
  hashes: { sha1: string; sha512?: string }
  /** In bytes. */
  size: number
  /** Whether this is the file to install. Old versions may name none. */
  primary: boolean
}

interface ModrinthVersionDependency {
  /** Null when the file that is needed is on no market, or is known by its version alone. */
  project_id: string | null
  version_id: string | null
  file_name?: string | null
  dependency_type: 'required' | 'optional' | 'incompatible' | 'embedded'
}

export interface ModrinthVersion {
  id: string
  project_id: string
  name: string
  version_number: string
  version_type: 'release' | 'beta' | 'alpha'
  loaders: string[]
  game_versions: string[]
  files: ModrinthVersionFile[]
  dependencies: ModrinthVersionDependency[]
  /** In markdown. Lists of versions come without. */
  changelog?: string | null
  date_published: string
  downloads: number
  featured?: boolean
}

export interface ModrinthGameVersionTag {
  version: string
  version_type: 'release' | 'snapshot' | 'alpha' | 'beta'
  date: string
  major: boolean
}

export interface ModrinthLicenseTag {
  short: string
  name: string
}

export interface ModrinthCategoryTag {
  name: string
  project_type: ModrinthProjectType
  /** The heading under which it is listed. */
  header: string
  /** A drawing in SVG. */
  icon: string
}

export interface ModrinthLoaderTag {
  name: string
  /** A drawing in SVG. */
  icon: string
  supported_project_types: string[]
}

export interface ModrinthUser {
  id: string
  username: string
  name?: string | null
  avatar_url?: string | null
  bio?: string | null
}

export interface ModrinthTeamMember {
  user: ModrinthUser
  role: string
}

/** A list of projects that a user has put together. */
export interface ModrinthCollection {
  id: string
  user: string
  name: string
  description?: string | null
  icon_url?: string | null
  /** The ids of its projects. */
  projects: string[]
  created?: string
  updated?: string
}
