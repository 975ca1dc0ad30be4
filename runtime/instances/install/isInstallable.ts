import { isOrdinaryPath } from '../../files/isOrdinaryPath.ts'

/** What the launcher itself keeps in the folder of an instance, and the links to what all games share. */
const OWN = /^(instance(-lock)?\.json|\.install-profile.*|unresolved-files\.json|friend-mods\.json|\.backups|assets|libraries|versions)$/i

/** A file with such a name would keep the game from making its folder. */
const FOLDERS = /^(config|mods|resourcepacks|saves|screenshots|shaderpacks)$/i

/**
 * Whether a list from outside may name a file so: in the folder of the instance, and not among what is the launcher's own.
 * Names can be written in other ways, too: some disks ignore the case, and Windows ignores dots and blanks at the end.
 */
export function isInstallable(path: string): boolean {
  if (!isOrdinaryPath(path)) return false
  const names = path.split(/[\\/]/).map((name) => name.replace(/:.*/s, '').replace(/(?<![. ])[. ]+$/, ''))
  // Nothing is left of ".", of ".." and of what stands before the first "/".
  if (names.includes('') || /^[a-z]:/i.test(path)) return false
  return !OWN.test(names[0]!) && !(names.length === 1 && FOLDERS.test(names[0]!))
}
