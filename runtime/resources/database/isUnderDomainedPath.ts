import type { ExpressionBuilder } from 'kysely'
import type { ResourceTables } from './ResourceDatabase.ts'

/** Unlike a `like` pattern, this range does not treat "_" as a wildcard, and can use the column's index. */
export const isUnderDomainedPath =
  (path: string) =>
  ({ eb, and }: ExpressionBuilder<ResourceTables, 'snapshots'>) =>
    // "0" is the character after "/".
    and([eb('domainedPath', '>', `${path}/`), eb('domainedPath', '<', `${path}0`)])
