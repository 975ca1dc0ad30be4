import { getPathWhenOn } from '#shared/instances/switchedMods'

export interface FileChoice {
  paths: string[]
  selected: string[]
}

const getFolder = (path: string) => path.slice(0, path.indexOf('/') + 1)

/**
 * Restores the user's last selection of shared files: the same files, and new ones in folders that were selected completely, such as the
 * next version of a mod.
 */
export function keepSelection({ paths, selected }: FileChoice, present: string[]): string[] {
  // Disabling a mod changes its path.
  const [known, chosen] = [new Set(paths.map(getPathWhenOn)), new Set(selected.map(getPathWhenOn))]
  const [whole, others] = [true, false].map((isChosen) => new Set(paths.filter((path) => chosen.has(getPathWhenOn(path)) === isChosen).map(getFolder)))
  const isInWhole = (folder: string) => !!folder && whole!.has(folder) && !others!.has(folder)
  return present.filter((path) => (known.has(getPathWhenOn(path)) ? chosen.has(getPathWhenOn(path)) : isInWhole(getFolder(path))))
}
