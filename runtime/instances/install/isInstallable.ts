import { isOrdinaryPath } from '../../files/isOrdinaryPath.ts'

/** Whether a file or folder in an instance belongs to the launcher. These contain paths of this machine. */
export const isRecord = (name: string) => /^(instance(-lock)?\.json|\.install-profile.*|unresolved-files\.json|friend-mods\.json|\.backups)$/i.test(name)

/** Whether a name in an instance is that of a link to a folder with the game's files, which all instances share. */
export const isGameFolder = (name: string) => /^(assets|libraries|versions)$/i.test(name)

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
  return !isRecord(names[0]!) && !isGameFolder(names[0]!) && !(names.length === 1 && FOLDERS.test(names[0]!))
}
