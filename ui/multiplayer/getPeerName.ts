import type { PeerConnection } from '#shared/state/PeerState'

/** Name of a connected player. Until it is known, the beginning of the connection's id. */
export const getPeerName = (connections: PeerConnection[], id: string): string =>
  connections.find((connection) => connection.id === id)?.userInfo.name || id.slice(0, 6)
