import { getPathWhenOn } from '#shared/instances/switchedMods'

/** Files by their paths, and which of them the user has chosen. */
export interface FileChoice {
  paths: string[]
  selected: string[]
}

const getFolder = (path: string) => path.slice(0, path.indexOf('/') + 1)

/**
 * What is chosen when the user comes back: the same files, and what is new in folders that were chosen whole, such as the next
 * version of a mod.
 */
export function keepSelection({ paths, selected }: FileChoice, present: string[]): string[] {
  // A mod that was switched since is still the same.
  const [known, chosen] = [new Set(paths.map(getPathWhenOn)), new Set(selected.map(getPathWhenOn))]
  const [whole, others] = [true, false].map((isChosen) => new Set(paths.filter((path) => chosen.has(getPathWhenOn(path)) === isChosen).map(getFolder)))
  const isInWhole = (folder: string) => !!folder && whole!.has(folder) && !others!.has(folder)
  return present.filter((path) => (known.has(getPathWhenOn(path)) ? chosen.has(getPathWhenOn(path)) : isInWhole(getFolder(path))))
}
