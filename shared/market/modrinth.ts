// Types of Modrinth's answers, limited to the fields that the launcher reads.

export type ModrinthProjectType = 'mod' | 'modpack' | 'resourcepack' | 'shader' | 'datapack' | 'plugin'

/** Whether a project works on one side, the client or the server. */
type ModrinthSideSupport = 'required' | 'optional' | 'unsupported' | 'unknown'

interface ModrinthGalleryImage {
  url: string
  /** URL of the gallery picture in full size. */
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
  /** Review status of the project, such as "approved" or "archived". */
  status?: string
  title: string
  /** One or two sentences about the project. */
  description: string
  /** Long description of the project, in Markdown. */
  body: string
  icon_url?: string | null
  categories: string[]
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
  /** Ids of all versions of the project, the oldest first. */
  versions?: string[]
  team?: string
  issues_url?: string | null
  source_url?: string | null
  wiki_url?: string | null
  discord_url?: string | null
}

export interface ModrinthSearchHit {
  project_id: string
  project_type: ModrinthProjectType
  slug: string
  title: string
  description: string
  author: string
  icon_url?: string | null
  categories: string[]
  /** Game versions that the project supports. */
  versions: string[]
  client_side: ModrinthSideSupport
  server_side: ModrinthSideSupport
  downloads: number
  follows: number
  date_created: string
  date_modified: string
  license?: string
  /** URLs of the project's pictures. */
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
  /** Size of the file, in bytes. */
  size: number
  /** Whether this is the file to install. Old versions may have no primary file. */
  primary: boolean
}

interface ModrinthVersionDependency {
  /** Id of the other project. Null if it is on no market, or if only its version is given. */
  project_id: string | null
  version_id: string | null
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
  /** Changelog of the version, in Markdown. Absent in lists of versions. */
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
  /** Heading of the group to which the category belongs. */
  header: string
  /** SVG code of the category's icon. */
  icon: string
}

export interface ModrinthLoaderTag {
  name: string
  /** SVG code of the mod loader's icon. */
  icon: string
  supported_project_types: string[]
}

export interface ModrinthUser {
  id: string
  username: string
  name?: string | null
  avatar_url?: string | null
}

export interface ModrinthTeamMember {
  user: ModrinthUser
  role: string
}

/** A list of projects that a user compiled. */
export interface ModrinthCollection {
  id: string
  user: string
  name: string
  description?: string | null
  icon_url?: string | null
  /** Ids of the projects in the collection. */
  projects: string[]
  created?: string
  updated?: string
}
