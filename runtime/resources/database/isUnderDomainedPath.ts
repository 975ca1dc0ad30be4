import type { ExpressionBuilder } from 'kysely'
import type { ResourceTables } from './ResourceDatabase.ts'

/**
 * Matches the snapshots of everything inside a folder. As a range it is exact, unlike a pattern, for which "my_pack" means
 * "my-pack" too; and the database finds it by its index.
 */
export const isUnderDomainedPath =
  (path: string) =>
  ({ eb, and }: ExpressionBuilder<ResourceTables, 'snapshots'>) =>
    // "0" is the character after "/".
    and([eb('domainedPath', '>', `${path}/`), eb('domainedPath', '<', `${path}0`)])
