/*
 * Turns the folder of another launcher's instance into a list of files with file URLs as sources,
 * reading MultiMC instances from their game subfolder and extending Modrinth files with web
 * sources.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { OtherLauncher } from '#shared/services/InstanceIOService'
import type { Logger } from '../../core/logs/Logger.ts'
import { discover } from '../export/discoverFiles.ts'
import { addModrinthSources } from './modrinthApp.ts'
import { findGameFolder } from './multiMC.ts'

/** Lists the files of another launcher's instance. Each has its own path as the download URL. */
export async function listInstanceFiles(path: string, type: OtherLauncher, logger: Logger): Promise<InstanceFile[]> {
  // Without a game subfolder, `findGameFolder` gives undefined and the instance's folder itself is
  // searched.
  const folder = (type === 'mmc' && (await findGameFolder(path))) || path
  const files = (await discover(folder, logger)).map(([file]) => ({
    ...file,
    downloads: [pathToFileURL(join(folder, file.path)).href],
  }))
  return type === 'modrinth' ? addModrinthSources(path, files) : files
}
