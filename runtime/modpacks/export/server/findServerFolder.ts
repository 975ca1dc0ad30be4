import { basename, join } from 'node:path'
import { readdirIfPresent } from '../../../files/presence.ts'
import { EXPORT_RECORD } from './earlierExport.ts'

/** A chosen folder with other things, such as the desktop, gets a folder for the server, so that they do not mix. */
export async function findServerFolder(chosen: string, instancePath: string): Promise<string> {
  const names = await readdirIfPresent(chosen)
  const isForServer = names.every((name) => name === '.DS_Store') || names.some((name) => ['server.sh', 'server.properties', EXPORT_RECORD].includes(name))
  return isForServer ? chosen : join(chosen, `${basename(instancePath)}-server`)
}
