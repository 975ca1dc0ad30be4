import type { ExpressionBuilder } from 'kysely'
import type { ResourceTables } from './ResourceDatabase.ts'

/** Selects all files in a folder. Unlike a `like` pattern, this range does not treat "_" as a wildcard, and can use the index. */
export const isUnderDomainedPath =
  (path: string) =>
  ({ eb, and }: ExpressionBuilder<ResourceTables, 'snapshots'>) =>
    // "0" is the character after "/".
    and([eb('domainedPath', '>', `${path}/`), eb('domainedPath', '<', `${path}0`)])
