import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getSwitchedPath } from '#shared/instances/switchedMods'
import type { CurseforgeFile, CurseforgeMod } from '#shared/market/curseforge'
import { CurseforgeApiError, type CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { getCurseforgeInstanceFile } from '#shared/market/marketFiles'
import { toFileName } from '#shared/util/fileNames'
import type { Logger } from '../../core/logs/Logger.ts'

type Range = [first: number, last?: number]

/** Ids of CurseForge's categories, by the folder in which their files are installed. */
const CATEGORIES: Record<string, Range[]> = {
  resourcepacks: [[12], [393, 405], [4465], [5193], [5244], [6945, 6953]],
  mods: [
    ...[[6], [406, 436], [4485], [4545], [4558], [4671, 4672], [4773], [4843], [4906], [5191], [5232], [5299], [5314], [6145]],
    ...[[6484], [6814], [6821], [6954]],
  ] as Range[],
  shaderpacks: [[6552, 6555]],
}

function getFolder(file: CurseforgeFile, project: CurseforgeMod | undefined): string {
  const category = project?.primaryCategoryId ?? -1
  const known = Object.keys(CATEGORIES).find((folder) => CATEGORIES[folder]!.some(([first, last = first]) => category >= first && category <= last))
  const isMod = file.fileName.endsWith('.jar') || file.modules?.some(({ name }) => name === 'META-INF')
  return known ?? (isMod ? 'mods' : 'resourcepacks')
}

/** CurseForge rejects a whole list for one invalid id, so lists are halved to isolate it. */
async function fetchByIds<Item>(fetch: (ids: number[]) => Promise<Item[]>, ids: number[]): Promise<Item[]> {
  if (ids.length === 0) return []
  try {
    return await fetch(ids)
  } catch (error) {
    if (!(error instanceof CurseforgeApiError) || error.status !== 400) throw error
    if (ids.length === 1) return []
    const middle = Math.floor(ids.length / 2)
    return (await Promise.all([ids.slice(0, middle), ids.slice(middle)].map((half) => fetchByIds(fetch, half)))).flat()
  }
}

export const getCurseforgeFiles = (client: CurseforgeV1Client, ids: number[]) => fetchByIds((some) => client.getFiles(some), ids)

const getCurseforgeProjects = (client: CurseforgeV1Client, ids: number[]) => fetchByIds((some) => client.getMods(some), ids)

/**
 * Finds the files of a modpack at CurseForge, in the manifest's order. One that CurseForge no longer has gets no URL, but its
 * project's name for the user.
 */
export async function resolveCurseforgeFiles(
  client: CurseforgeV1Client,
  listed: { projectID: number; fileID: number; required?: boolean }[],
  logger: Logger,
): Promise<InstanceFile[]> {
  const found = await getCurseforgeFiles(
    client,
    listed.map(({ fileID }) => fileID),
  )
  const fileOf = new Map(found.map((file) => [file.id, file]))
  const missing = listed.filter(({ fileID }) => !fileOf.has(fileID))
  const projectIds = [...found.map((file) => file.modId), ...missing.map(({ projectID }) => projectID)]
  const projects = await getCurseforgeProjects(client, [...new Set(projectIds)])
  const projectOf = new Map(projects.map((project) => [project.id, project]))
  return listed.map(({ projectID, fileID, required }) => {
    const file = fileOf.get(fileID)
    if (!file) logger.warn(`File ${fileID} of project ${projectID} is not found in curseforge API`)
    const installed: InstanceFile = file
      ? getCurseforgeInstanceFile(file, getFolder(file, projectOf.get(file.modId)))
      : { path: `mods/${toFileName(`${projectOf.get(projectID)?.name ?? projectID} (CurseForge ${fileID})`)}`, hashes: {} }
    // Mods that the modpack's author has disabled are listed as not required. Some exclude each other, such as two versions of one mod.
    return required === false && installed.path.startsWith('mods/') ? { ...installed, path: getSwitchedPath(installed.path) } : installed
  })
}
