import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { PeerConnection } from '#shared/state/PeerState'

const getSource = ({ downloads }: InstanceFile) => downloads?.find((url) => url.startsWith('peer:'))

/**
 * Gives files of a friend as the friend shares them now: when a game is shared again, it has written to some of them.
 * Unless all of them are there, this is another game, and the answer is nothing.
 */
export function getSharedNow(files: InstanceFile[], connections: PeerConnection[]): InstanceFile[] | undefined {
  const shared = new Map(connections.flatMap(({ sharing }) => sharing?.files ?? []).map((file) => [getSource(file), file]))
  const current = files.flatMap((file) => shared.get(getSource(file)) ?? [])
  return current.length === files.length ? current : undefined
}
