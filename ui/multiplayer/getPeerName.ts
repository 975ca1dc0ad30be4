import type { PeerConnection } from '#shared/state/PeerState'

/** The player at the other end. Until they have told their name, a part of the connection's id stands for them. */
export const getPeerName = (connections: PeerConnection[], id: string): string =>
  connections.find((connection) => connection.id === id)?.userInfo.name || id.slice(0, 6)
