import type { ProjectEntry } from '../ProjectEntry.ts'

/** Ids of the selected project at the markets. In a URL, "?id=modrinth:AANobbMI" refers to a project that may be missing in the list. */
export function getProjectIds(selectedId: string, item?: ProjectEntry): { modrinth: string; curseforge: number | undefined } {
  const [, market, id] = /^(modrinth|curseforge):(.*)$/.exec(selectedId) ?? []
  return {
    modrinth: market === 'modrinth' ? id! : (item?.modrinthProjectId ?? ''),
    curseforge: market === 'curseforge' ? Number(id) : item?.curseforgeProjectId,
  }
}
