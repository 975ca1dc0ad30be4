import type { InstanceFile } from '#shared/instances/InstanceFile'

/** Files that a friend shared once: the digest of each by its "peer:" address. */
export type KnownFiles = Map<string, string | undefined>

/** The kinds of files in which games keep settings, worlds and logs. Any other may be code: an archive, a script, a library. */
const GAME_DATA = /\.(txt|json5?|toml|cfg|conf|ini|properties|ya?ml|xml|s?nbt|dat(_old)?|mc[acr]|lock|log(\.gz)?|png|bak)$/i

const getSource = ({ downloads }: InstanceFile) => downloads?.find((url) => url.startsWith('peer:')) ?? ''

/**
 * Gives files of a friend as the friend shares them now: when a game is shared again, it has written to some of them.
 * Unless all of them are there, with the code that the player agreed to, this is another game, and the answer is nothing.
 * @param findChanges asks the process that has the list, which is too long to be passed on
 */
export async function getSharedNow(files: InstanceFile[], findChanges: (known: KnownFiles) => Promise<InstanceFile[] | undefined>) {
  const changes = await findChanges(new Map(files.map((file) => [getSource(file), file.hashes.sha1])))
  const changed = changes && new Map(changes.map((file) => [getSource(file), file]))
  return changed && files.map((file) => changed.get(getSource(file)) ?? file)
}

/**
 * The files that are no longer as they are known; nothing when one of them is not shared any more, or may not change.
 * @param lists what is shared on each connection that goes by the friend's id
 */
export function findChangedFiles(known: KnownFiles, lists: InstanceFile[][]): InstanceFile[] | undefined {
  // Anybody can say an id, and of two who say the same, one may lie.
  const mayChange = ({ path }: InstanceFile) => lists.length === 1 && GAME_DATA.test(path)
  for (const shared of lists) {
    const asked = shared.filter((file) => known.has(getSource(file)))
    const changed = asked.filter((file) => known.get(getSource(file)) !== file.hashes.sha1)
    if (new Set(asked.map(getSource)).size === known.size && changed.every(mayChange)) return changed
  }
  return undefined
}
