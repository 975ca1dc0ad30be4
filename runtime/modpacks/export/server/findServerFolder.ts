import { basename, join } from 'node:path'
import { readdirIfPresent } from '../../../files/presence.ts'
import { EXPORT_RECORD } from './earlierExport.ts'

/** Returns the folder for an exported server: the chosen one if it is empty or contains a server, otherwise (as for the desktop) a new subfolder. */
export async function findServerFolder(chosen: string, instancePath: string): Promise<string> {
  const names = await readdirIfPresent(chosen)
  const isForServer = names.every((name) => name === '.DS_Store') || names.some((name) => ['server.sh', 'server.properties', EXPORT_RECORD].includes(name))
  return isForServer ? chosen : join(chosen, `${basename(instancePath)}-server`)
}
