/**
 * Finds the user's worlds that a friend's worlds would replace.
 * @param worlds names of the worlds' folders
 * @param files paths of the files to download
 */
export function findReplacedWorlds(worlds: readonly string[], files: readonly string[]): string[] {
  // Compare names in lower case, as some file systems ignore case. A world is only replaced if the download has its "level.dat".
  const taken = new Set(files.map((path) => path.toLowerCase()))
  return worlds.filter((name) => taken.has(`saves/${name}/level.dat`.toLowerCase()))
}
