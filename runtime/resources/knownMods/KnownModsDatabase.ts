import type { Kysely } from 'kysely'
import type { KnownModFile } from '#shared/services/ModMetadataService'
import { inSlices } from '../inSlices.ts'

export type KnownModsDatabase = Kysely<{
  file: { sha1: string; name: string; domain: string }
  forge_mod: { sha1: string; id: string; version: string }
  fabric_mod: { sha1: string; id: string; version: string }
  modrinth_version: { sha1: string; project: string; version: string }
  curseforge_file: { sha1: string; project: number; file: number }
  project_mapping: { curseforge_project: number; modrinth_project: string }
}>

/** Returns those files that the downloaded database of known mods contains. */
export const findKnownFiles = (db: KnownModsDatabase, hashes: string[]): Promise<KnownModFile[]> =>
  inSlices(hashes, async (slice) => {
    const [files, forge, fabric, modrinth, curseforge] = await Promise.all([
      db.selectFrom('file').select(['sha1', 'name', 'domain']).where('sha1', 'in', slice).execute(),
      db.selectFrom('forge_mod').select(['sha1', 'id', 'version']).where('sha1', 'in', slice).execute().then(indexByHash),
      db.selectFrom('fabric_mod').select(['sha1', 'id', 'version']).where('sha1', 'in', slice).execute().then(indexByHash),
      db.selectFrom('modrinth_version').select(['sha1', 'project as id', 'version']).where('sha1', 'in', slice).execute().then(indexByHash),
      db.selectFrom('curseforge_file').select(['sha1', 'project as id', 'file']).where('sha1', 'in', slice).execute().then(indexByHash),
    ])
    return files.map((file) => ({
      ...file,
      forge: forge.get(file.sha1),
      fabric: fabric.get(file.sha1),
      modrinth: modrinth.get(file.sha1),
      curseforge: curseforge.get(file.sha1),
    }))
  })

/** Returns the rows of the database by the file's SHA-1. If a file has several rows, the first one counts. */
function indexByHash<Row extends { sha1: string }>(rows: Row[]): Map<string, Omit<Row, 'sha1'>> {
  return new Map(rows.reverse().map(({ sha1, ...row }) => [sha1, row]))
}
