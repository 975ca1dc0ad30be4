// Outside addresses that pages and the main process both know.

/** A community mirror of the game's files, fast within China. */
export const BMCL_MIRROR_URL = 'https://bmclapi2.bangbang93.com'

/**
 * Where usage statistics go, as the connection string of an Application Insights resource.
 * Empty: no statistics are sent.
 */
export const APP_INSIGHT_KEY = ''

/** Answers with translations of what authors write about their mods and packs. Empty: their own words are shown. */
export const TRANSLATION_API = ''
