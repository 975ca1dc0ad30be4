// Types of CurseForge's answers, limited to the fields that the launcher reads, and the numbers that its API uses.

export const CURSEFORGE_GAME_ID = 432

export enum CurseforgeClassId {
  mod = 6,
  resourcePack = 12,
  world = 17,
  modpack = 4471,
  shaderPack = 6552,
}

export enum ModLoaderType {
  Any = 0,
  Forge = 1,
  Cauldron = 2,
  LiteLoader = 3,
  Fabric = 4,
  Quilt = 5,
  NeoForge = 6,
}

export enum ModsSearchSortField {
  Featured = 1,
  Popularity = 2,
  LastUpdated = 3,
  Name = 4,
  Author = 5,
  TotalDownloads = 6,
  Category = 7,
  GameVersion = 8,
}

/** Relation of a file to another project. */
export enum FileRelationType {
  EmbeddedLibrary = 1,
  OptionalDependency = 2,
  RequiredDependency = 3,
  Tool = 4,
  Incompatible = 5,
  Include = 6,
}

export enum HashAlgo {
  Sha1 = 1,
  Md5 = 2,
}

export enum ModStatus {
  New = 1,
  ChangesRequired = 2,
  UnderSoftReview = 3,
  Approved = 4,
  Rejected = 5,
  ChangesMade = 6,
  Inactive = 7,
  Abandoned = 8,
  Deleted = 9,
  UnderReview = 10,
}

export interface CurseforgeCategory {
  id: number
  slug: string
  name: string
  iconUrl: string
  /** Class of projects to which the category applies, see `CurseforgeClassId`. */
  classId?: number
  parentCategoryId?: number
}

interface CurseforgePicture {
  id: number
  title: string
  description: string
  url: string
  thumbnailUrl: string
}

export interface CurseforgeMod {
  id: number
  classId?: number
  slug: string
  name: string
  summary: string
  status: ModStatus
  logo: CurseforgePicture | null
  screenshots: CurseforgePicture[]
  authors: { id: number; name: string; url: string }[]
  categories: CurseforgeCategory[]
  links: { websiteUrl?: string | null; wikiUrl?: string | null; issuesUrl?: string | null; sourceUrl?: string | null }
  downloadCount: number
  thumbsUpCount?: number
  primaryCategoryId?: number
  /** Some of the newest files, unsorted. */
  latestFiles?: CurseforgeFile[]
  /** The newest file for each game version and mod loader. */
  latestFilesIndexes: CurseforgeFileIndex[]
  dateCreated: string
  dateModified: string
  dateReleased: string
}

interface CurseforgeFileIndex {
  gameVersion: string
  fileId: number
  filename: string
  releaseType: number
  modLoader?: ModLoaderType | null
}

export interface CurseforgeFile {
  id: number
  modId: number
  displayName: string
  fileName: string
  /** 1 for a release, 2 for a beta, 3 for an alpha. */
  releaseType: number
  fileDate: string
  /** Size of the file, in bytes. */
  fileLength: number
  downloadCount: number
  /** Download URL of the file. Empty if the author allows downloads only through CurseForge's own app. */
  downloadUrl?: string | null
  hashes: { algo: HashAlgo; value: string }[]
  /** Game versions and mod loaders that the file supports, in one list. */
  gameVersions: string[]
  sortableGameVersions?: { gameVersionName: string; gameVersion?: string }[]
  dependencies: { modId: number; relationType: FileRelationType }[]
  fileFingerprint: number
  /** Files and folders at the root of the archive. A mod has "META-INF" there. */
  modules?: { name: string }[]
}

export interface CurseforgePage<Item> {
  data: Item[]
  pagination: { index: number; pageSize: number; resultCount: number; totalCount: number }
}

export interface CurseforgeFingerprintMatches {
  exactMatches: { id: number; file: CurseforgeFile }[]
}

export interface CurseforgeFingerprintFuzzyMatches {
  fuzzyMatches: { id: number; file: CurseforgeFile }[]
}
