import { isRefused, type DirectoryProblem, type SetupPreset } from '#shared/setup/gameDataFolder'

/**
 * Proposes a folder for the game data: the default one, or the first suitable one on another drive. If the user's name contains
 * characters with which the game cannot start, no folder in the user's home is suitable.
 */
export async function chooseFolder({ defaultPath, drives }: SetupPreset, validate: (path: string) => Promise<DirectoryProblem | undefined>): Promise<string> {
  for (const path of [defaultPath, ...drives.map(({ selectedPath }) => selectedPath)]) {
    if (!isRefused(await validate(path))) return path
  }
  return defaultPath
}
