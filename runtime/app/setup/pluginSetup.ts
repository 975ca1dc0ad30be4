import { homedir } from 'node:os'
import { join, parse } from 'node:path'
import type { Drive, SetupPreset } from '#shared/setup/gameDataFolder'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { isValidPathName } from '../../files/validateDirectory.ts'
import { getDiskInfo } from './getDiskInfo.ts'

const DRIVES_TIMEOUT = 4000
const FOLDER_NAME = '.minecraftx'

/** Tells the setup page which folders to offer. */
export function pluginSetup(app: LauncherApp) {
  const logger = app.getLogger('Setup')

  async function getDrives(): Promise<Drive[]> {
    const startedAt = Date.now()
    try {
      return await getDiskInfo(AbortSignal.timeout(DRIVES_TIMEOUT))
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
      drives: (await getDrives()).map((drive) => ({ ...drive, selectedPath: getProposedPath(drive.mounted, defaultPath) })),
    }
  })
}

/** The default folder on the drive that holds it, the same name at the root of every other. */
export function getProposedPath(mounted: string, defaultPath: string): string {
  const isOnDrive = parse(defaultPath).root.toLowerCase().startsWith(mounted.toLowerCase())
  return isOnDrive && isValidPathName(defaultPath) ? defaultPath : join(mounted, FOLDER_NAME)
}
