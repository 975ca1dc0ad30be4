import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import type { PeerConnection } from '#shared/state/PeerState'
import { tryParseUrl } from '#shared/util/tryParseUrl'

/** The name of the player who shares a game. Its files say whose they are by their addresses. */
export function findSharingPeer(connections: PeerConnection[], { files }: InstanceManifest): string {
  const address = files.flatMap(({ downloads = [] }) => downloads).find((url) => url.startsWith('peer:'))
  const remoteId = tryParseUrl(address ?? '')?.host ?? ''
  const peer = connections.find((connection) => connection.remoteId === remoteId)
  return peer?.userInfo.name || remoteId.slice(0, 6)
}
