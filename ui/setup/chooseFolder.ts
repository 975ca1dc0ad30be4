import { isRefused, type DirectoryProblem, type SetupPreset } from '#shared/setup/gameDataFolder'

/**
 * The folder to propose for the game data: the default one, or the first on another drive that is fit. Names of users can
 * hold letters with which the game cannot start, and then nothing in their own folder is.
 */
export async function chooseFolder({ defaultPath, drives }: SetupPreset, validate: (path: string) => Promise<DirectoryProblem | undefined>): Promise<string> {
  for (const path of [defaultPath, ...drives.map(({ selectedPath }) => selectedPath)]) {
    if (!isRefused(await validate(path))) return path
  }
  return defaultPath
}
