import { getPathWhenOn } from '#shared/instances/switchedMods'

export interface FileChoice {
  paths: string[]
  selected: string[]
}

const getFolder = (path: string) => path.slice(0, path.indexOf('/') + 1)

/**
 * Restores the user's last selection of shared files: the same files, and new ones in folders that were selected completely, such as the
 * next version of a mod.
 * @param own worlds and settings of the user that a download would replace. They are not selected, as the user may have changed them since
 */
export function keepSelection({ paths, selected }: FileChoice, present: string[], own: string[] = []): string[] {
  // Disabling a mod changes its path.
  const [known, chosen] = [new Set(paths.map(getPathWhenOn)), new Set(selected.map(getPathWhenOn))]
  const [whole, others] = [true, false].map((isChosen) => new Set(paths.filter((path) => chosen.has(getPathWhenOn(path)) === isChosen).map(getFolder)))
  const isInWhole = (folder: string) => !!folder && whole!.has(folder) && !others!.has(folder)
  // Some file systems ignore case.
  const isOwn = (path: string) => own.some((each) => `${path}/`.toLowerCase().startsWith(`${each}/`.toLowerCase()))
  const isChosen = (path: string) => (known.has(getPathWhenOn(path)) ? chosen.has(getPathWhenOn(path)) : isInWhole(getFolder(path)))
  return present.filter((path) => isChosen(path) && !isOwn(path))
}
