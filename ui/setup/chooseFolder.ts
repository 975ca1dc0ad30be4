import type { DirectoryProblem, SetupPreset } from '#shared/setup/gameDataFolder'

/** Whether the game data cannot go there. To what lies in a folder already, the launcher only adds folders of its own. */
export const isRefused = (problem?: DirectoryProblem) => !!problem && problem !== 'exists'

/**
 * The folder to propose for the game data: the default one, or the first on another drive that is fit. Names of users can
 * hold letters with which the game cannot start, and then nothing in their own folder is.
 */
export async function chooseFolder(
  { defaultPath, drives }: SetupPreset,
  validate: (path: string) => Promise<DirectoryProblem | undefined>,
): Promise<string> {
  for (const path of [defaultPath, ...drives.map(({ selectedPath }) => selectedPath)]) {
    if (!isRefused(await validate(path))) return path
  }
  return defaultPath
}
