import type { InstanceFile } from '#shared/instances/InstanceFile'

/** The SHA-1 that each file of a friend had when the user agreed to install it, by its "peer:" URL. */
export type KnownFiles = Map<string, string | undefined>

/** Matches files in which games keep settings, worlds and logs. All others may contain code. */
const GAME_DATA = /\.(txt|json5?|toml|cfg|conf|ini|properties|ya?ml|xml|s?nbt|dat(_old)?|mc[acr]|lock|log(\.gz)?|png|bak)$/i

const getSource = ({ downloads }: InstanceFile) => downloads?.find((url) => url.startsWith('peer:')) ?? ''

/**
 * Updates the list of a friend's files: the game may have changed some since the user agreed to install them. Returns undefined if
 * a file is missing, or one with code has changed.
 * @param findChanges asks the process that has the friend's list, which is too long to be sent
 */
export async function getSharedNow(files: InstanceFile[], findChanges: (known: KnownFiles) => Promise<InstanceFile[] | undefined>) {
  const changes = await findChanges(new Map(files.map((file) => [getSource(file), file.hashes.sha1])))
  const changed = changes && new Map(changes.map((file) => [getSource(file), file]))
  return changed && files.map((file) => changed.get(getSource(file)) ?? file)
}

/**
 * Compares files with those that a friend shares now.
 * @param lists the shared files of each connection with the friend's id
 * @returns the files that have changed; undefined if one is no longer shared, or one that may contain code has changed
 */
export function findChangedFiles(known: KnownFiles, lists: InstanceFile[][]): InstanceFile[] | undefined {
  // Ids can be forged. If two connections have the same, one of them may lie, and no changes are accepted.
  const mayChange = ({ path }: InstanceFile) => lists.length === 1 && GAME_DATA.test(path)
  for (const shared of lists) {
    const asked = shared.filter((file) => known.has(getSource(file)))
    const changed = asked.filter((file) => known.get(getSource(file)) !== file.hashes.sha1)
    if (new Set(asked.map(getSource)).size === known.size && changed.every(mayChange)) return changed
  }
  return undefined
}
