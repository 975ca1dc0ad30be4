import { homedir } from 'node:os'
import { join, parse } from 'node:path'
import { isRefused, type Drive, type SetupPreset } from '#shared/setup/gameDataFolder'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { isValidPathName, validateDirectory } from '../../files/validateDirectory.ts'
import { getDiskInfo } from './getDiskInfo.ts'

const FOLDER_NAME = '.minecraftx'

/** Minimum free space, in bytes, of a drive that is suggested. */
const LEAST_ROOM = 1024 ** 3

/** Provides the folders that the setup page suggests for the game data. */
export function pluginSetup(app: LauncherApp) {
  const logger = app.getLogger('Setup')

  async function getDrives(): Promise<Drive[]> {
    const startedAt = Date.now()
    try {
      return await getDiskInfo()
    } catch (error) {
      logger.warn('Failed to get drives', error)
      return []
    } finally {
      logger.log(`Get disk info in ${Date.now() - startedAt}ms`)
    }
  }

  app.controller.handle('preset', async (): Promise<SetupPreset> => {
    const defaultPath = join(homedir(), FOLDER_NAME)
    return {
      locale: app.host.getLocale(),
      minecraftPath: app.minecraftDataPath,
      defaultPath,
      drives: await findFitDrives(await getDrives(), defaultPath, app.platform),
    }
  })
}

/** Returns the drives on which the user can store the game data. Without administrator rights, some are read-only. */
export async function findFitDrives(drives: Drive[], defaultPath: string, platform: LauncherApp['platform']) {
  const fit: SetupPreset['drives'] = []
  for (const drive of drives.filter(({ available }) => available > LEAST_ROOM)) {
    const selectedPath = getProposedPath(drive.mounted, defaultPath)
    // One after another, as two checks of the same folder at once would disturb each other.
    if (!isRefused(await validateDirectory(platform, selectedPath))) fit.push({ ...drive, selectedPath })
  }
  return fit
}

/** Suggests the default folder on its own drive, and a folder of the same name at the root of all others. */
export function getProposedPath(mounted: string, defaultPath: string): string {
  const isOnDrive = parse(defaultPath).root.toLowerCase().startsWith(mounted.toLowerCase())
  return isOnDrive && isValidPathName(defaultPath) ? defaultPath : join(mounted, FOLDER_NAME)
}
