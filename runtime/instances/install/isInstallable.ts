import { isOrdinaryPath } from '../../files/isOrdinaryPath.ts'

/** Files of the launcher in the folder of an instance, and links to folders that all games share. */
const OWN = /^(instance(-lock)?\.json|\.install-profile.*|unresolved-files\.json|friend-mods\.json|\.backups|assets|libraries|versions)$/i

/** Names of folders that the game creates. A file of such a name would prevent that. */
const FOLDERS = /^(config|mods|resourcepacks|saves|screenshots|shaderpacks)$/i

/**
 * Whether an installation may write to this path: it has to be inside the instance, and must not belong to the launcher. The check
 * covers other spellings: some disks ignore the case, and Windows ignores dots and blanks at the end of a name.
 */
export function isInstallable(path: string): boolean {
  if (!isOrdinaryPath(path)) return false
  const names = path.split(/[\\/]/).map((name) => name.replace(/:.*/s, '').replace(/(?<![. ])[. ]+$/, ''))
  // The names ".", ".." and the part before a leading "/" have become empty.
  if (names.includes('') || /^[a-z]:/i.test(path)) return false
  return !OWN.test(names[0]!) && !(names.length === 1 && FOLDERS.test(names[0]!))
}
