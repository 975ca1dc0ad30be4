/*
 * Describes, in the form that fillAnswer takes, which fields of Modrinth's answers get a default.
 * The single item of a list is a pattern for its entries, so a missing list becomes empty and does
 * not gain a blank entry. Ids have no default, so an omitted id stays undefined.
 */
import type { Blank } from './fillAnswer.ts'
import type {
  ModrinthCategoryTag,
  ModrinthCollection,
  ModrinthGameVersionTag,
  ModrinthLicenseTag,
  ModrinthLoaderTag,
  ModrinthProject,
  ModrinthSearchResult,
  ModrinthTeamMember,
  ModrinthUser,
  ModrinthVersion,
} from './modrinth.ts'

// Default values for fields that Modrinth omits from its answers.

export const PROJECT: Blank<ModrinthProject> = {
  ...{ slug: '', title: '', description: '', body: '', downloads: 0, followers: 0 },
  ...{ categories: [''], loaders: [''], game_versions: [''], client_side: 'unknown', server_side: 'unknown' },
  gallery: [{ url: '' }],
}

export const SEARCH_RESULT: Blank<ModrinthSearchResult> = {
  hits: [{ slug: '', title: '', description: '', author: '', categories: [''], versions: [''], gallery: [''], downloads: 0, follows: 0 }],
  ...{ offset: 0, limit: 0, total_hits: 0 },
}

/**
 * The empty `hashes` let a reader look up a hash of a file without any and get undefined instead
 * of an error. `primary` has no default, and getModrinthPrimaryFile treats its absence as
 * unmarked.
 */
export const VERSION: Blank<ModrinthVersion> = {
  ...{ name: '', version_number: '', version_type: 'release', downloads: 0, date_published: '' },
  ...{ loaders: [''], game_versions: [''], dependencies: [{}] },
  files: [{ filename: '', url: '', hashes: {} }],
}

export const COLLECTION: Blank<ModrinthCollection> = { name: '', projects: [''] }
/**
 * With this blank, isAnswer accepts only an object that has `username`.
 */
export const USER: Blank<ModrinthUser> = { username: '' }
/**
 * A member without a user gets one with an empty name, as `USER` is nested here.
 */
export const MEMBER: Blank<ModrinthTeamMember> = { user: USER, role: '' }

export const LICENSE_TAG: Blank<ModrinthLicenseTag> = { short: '', name: '' }
export const CATEGORY_TAG: Blank<ModrinthCategoryTag> = { name: '', header: '', icon: '' }
export const GAME_VERSION_TAG: Blank<ModrinthGameVersionTag> = { version: '' }
export const LOADER_TAG: Blank<ModrinthLoaderTag> = { name: '', icon: '', supported_project_types: [''] }
