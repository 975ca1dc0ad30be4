/*
 * Describes, in the form that fillAnswer takes, which fields of CurseForge's projects, files and
 * pages get a default. The blanks nest, so a change to `CATEGORY` also reaches `MOD` and
 * `MODS_PAGE`. Fields without an entry, such as ids, stay undefined if the answer omits them.
 */
import type { CurseforgeCategory, CurseforgeFile, CurseforgeMod, CurseforgePage } from './curseforge.ts'
import type { Blank } from './fillAnswer.ts'

// Default values for fields that CurseForge omits from its answers.

export const CATEGORY: Blank<CurseforgeCategory> = { slug: '', name: '', iconUrl: '' }

export const MOD: Blank<CurseforgeMod> = {
  ...{ slug: '', name: '', summary: '', downloadCount: 0, dateCreated: '', dateModified: '', dateReleased: '' },
  ...{ links: {}, authors: [{ name: '' }], categories: [CATEGORY] },
  screenshots: [{ title: '', description: '', url: '', thumbnailUrl: '' }],
  latestFilesIndexes: [{ gameVersion: '' }],
}

/**
 * The empty object in `dependencies` sets no defaults, but its list still turns a missing list
 * into an empty one and drops null items.
 */
export const FILE: Blank<CurseforgeFile> = {
  ...{ displayName: '', fileName: '', fileDate: '', downloadCount: 0, gameVersions: [''] },
  ...{ hashes: [{ value: '' }], dependencies: [{}], modules: [{ name: '' }] },
}

const PAGINATION: Blank<CurseforgePage<never>['pagination']> = { index: 0, pageSize: 0, resultCount: 0, totalCount: 0 }
export const MODS_PAGE: Blank<CurseforgePage<CurseforgeMod>> = { data: [MOD], pagination: PAGINATION }
export const FILES_PAGE: Blank<CurseforgePage<CurseforgeFile>> = { data: [FILE], pagination: PAGINATION }
