import type { ExpressionBuilder } from 'kysely'
import type { ResourceTables } from './ResourceDatabase.ts'

/** Selects the rows for files in a folder. Unlike a `like` pattern, the range has no wildcards, and can use the index. */
export const isUnderDomainedPath =
  (path: string) =>
  ({ eb, and }: ExpressionBuilder<ResourceTables, 'snapshots'>) =>
    // "0" is the character after "/", so this range contains all paths in the folder.
    and([eb('domainedPath', '>', `${path}/`), eb('domainedPath', '<', `${path}0`)])
