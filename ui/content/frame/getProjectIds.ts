import type { ProjectEntry } from '../ProjectEntry.ts'

/**
 * How the markets know what is selected. An address such as "?id=modrinth:AANobbMI" names a project directly, which need
 * not be in the list.
 */
export function getProjectIds(selectedId: string, item?: ProjectEntry): { modrinth: string; curseforge: number | undefined } {
  const [, market, id] = /^(modrinth|curseforge):(.*)$/.exec(selectedId) ?? []
  return {
    modrinth: market === 'modrinth' ? id! : (item?.modrinthProjectId ?? ''),
    curseforge: market === 'curseforge' ? Number(id) : item?.curseforgeProjectId,
  }
}
