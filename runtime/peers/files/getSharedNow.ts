import type { InstanceFile } from '#shared/instances/InstanceFile'

/** Files that a friend shared once: the digest of each by its "peer:" address. */
export type KnownFiles = Map<string, string | undefined>

const getSource = ({ downloads }: InstanceFile) => downloads?.find((url) => url.startsWith('peer:')) ?? ''

/**
 * Gives files of a friend as the friend shares them now: when a game is shared again, it has written to some of them.
 * Unless all of them are there, this is another game, and the answer is nothing.
 * @param findChanges asks the process that has the list, which is too long to be passed on
 */
export async function getSharedNow(files: InstanceFile[], findChanges: (known: KnownFiles) => Promise<InstanceFile[] | undefined>) {
  const changes = await findChanges(new Map(files.map((file) => [getSource(file), file.hashes.sha1])))
  const changed = changes && new Map(changes.map((file) => [getSource(file), file]))
  return changed && files.map((file) => changed.get(getSource(file)) ?? file)
}

/** The files that are no longer as they are known; nothing when one of them is not shared any more. */
export function findChangedFiles(known: KnownFiles, shared: InstanceFile[]): InstanceFile[] | undefined {
  const asked = shared.filter((file) => known.has(getSource(file)))
  return asked.length === known.size ? asked.filter((file) => known.get(getSource(file)) !== file.hashes.sha1) : undefined
}
