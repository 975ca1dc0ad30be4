import type { ExpressionBuilder } from 'kysely'
import type { ResourceTables } from './ResourceDatabase.ts'

/** Selects the URLs of a file's icons as one column, in the order in which they were added. */
export const selectIcons = ({ selectFrom }: ExpressionBuilder<ResourceTables, 'resources'>) =>
  selectFrom('icons')
    .select(({ fn }) => fn.agg<string[]>('json_group_array', ['icon']).orderBy('rowid').as('icons'))
    .whereRef('icons.sha1', '=', 'resources.sha1')
    .as('icons')
