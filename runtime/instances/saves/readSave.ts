import { basename, join } from 'node:path'
import type { InstanceSaveHeader, InstanceSaveMetadata } from '#shared/saves/Save'
import { getMediaUrl } from '#shared/util/getMediaUrl'
import { getLinkTarget } from '../../files/links.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { readSaveMetadata } from '../../formats/worlds/readSaveMetadata.ts'

/** File in a world with the CurseForge project and file that it comes from. */
export const CURSEFORGE_MARKER = '.curseforge'
/** Maximum size of `.curseforge`, in bytes. It may come from a modpack, and all windows get its content. */
const MAX_MARKER_SIZE = 1024

/**
 * Finds a world's name, icon and link target, without reading its `level.dat`.
 * @param instanceName empty for a shared world
 */
export async function getInstanceSaveHeader(path: string, instanceName = ''): Promise<InstanceSaveHeader> {
  const icon = getMediaUrl(join(path, 'icon.png'))
  return { path, instanceName, name: basename(path), linkTo: await getLinkTarget(path), icon }
}

export async function readInstanceSaveMetadata(path: string, instanceName = ''): Promise<InstanceSaveMetadata> {
  const [header, summary, curseforge] = await Promise.all([
    getInstanceSaveHeader(path, instanceName),
    readSaveMetadata(path),
    tryReadJson(join(path, CURSEFORGE_MARKER), MAX_MARKER_SIZE),
  ])
  return { ...header, ...summary, curseforge }
}
