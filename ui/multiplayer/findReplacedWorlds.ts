/**
 * Finds the player's worlds that make room for a friend's.
 * @param worlds the names of their folders
 * @param files what the player takes from the friend
 */
export function findReplacedWorlds(worlds: readonly string[], files: readonly string[]): string[] {
  // Some disks ignore the case. And single files of a world replace none.
  const taken = new Set(files.map((path) => path.toLowerCase()))
  return worlds.filter((name) => taken.has(`saves/${name}/level.dat`.toLowerCase()))
}
