/*
 * Lets tests play two users who connect their launchers, and then share a game between them. The
 * calls go to the launcher's own services, and the outcome is read by polling the peer state. A
 * connection must exist before a shared manifest can be read, as it is looked up by the
 * connection's id.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import type { PeerConnection } from '#shared/state/PeerState'
import type { Launcher } from './Launcher.ts'

const PEERS = 'PeerServiceKey'
const TIMEOUT = 30_000

/** Waits until the launcher's newest connection to another player meets the condition. */
export async function waitForConnection(launcher: Launcher, suits: (connection: PeerConnection) => unknown): Promise<PeerConnection> {
  for (const end = Date.now() + TIMEOUT; Date.now() < end; await sleep(50)) {
    const connection: PeerConnection | undefined = (await launcher.call(PEERS, 'getPeerState')).connections.at(-1)
    // Only the newest connection is tested; an older one that suits is ignored.
    if (connection && suits(connection)) return connection
  }
  // This prints the source of the function, so variables such as `id` appear by name, not by
  // value.
  throw new Error(`No connection for which ${suits} is true`)
}

/**
 * Connects two launchers by exchanging their tokens, like their users do.
 * @param pause time before the second token is used, in ms
 */
export async function connectFriends(first: Launcher, second: Launcher, pause = 0) {
  for (const [launcher, name] of [
    [first, 'Alice'],
    [second, 'Bob'],
  ] as const) {
    await launcher.call(PEERS, 'setUserInfo', { id: name, name, avatar: '', textures: { SKIN: { url: '' } } })
  }
  // A token is handed over only once, so it must already contain all network candidates. Those
  // found later would never reach the other side.
  const hasToken = ({ iceGatheringState }: PeerConnection) => iceGatheringState === 'complete'
  const id = await first.call(PEERS, 'initiate')
  const offer = await waitForConnection(first, hasToken)
  await second.call(PEERS, 'setRemoteDescription', { type: 'answer', description: offer.localDescriptionSDP })
  // Both launchers use the same id for a connection, which rules out one left from an earlier
  // exchange.
  const answer = await waitForConnection(second, (connection) => connection.id === id && hasToken(connection))
  await sleep(pause)
  await first.call(PEERS, 'setRemoteDescription', { type: 'answer', description: answer.localDescriptionSDP })
  // Only the first launcher was given this name, so the second must have received it from its
  // peer.
  await waitForConnection(second, ({ userInfo }) => userInfo.name === 'Alice')
}

export async function readSharedManifest(launcher: Launcher, { id }: PeerConnection): Promise<InstanceManifest> {
  const page = await launcher.page()
  return page.evaluate(
    async (key, id) => {
      // The gzip data is unpacked inside the page, because `evaluate` returns its result as JSON,
      // which would not keep a byte array intact.
      const packed: Uint8Array<ArrayBuffer> = await (window as any).serviceChannels.open(key).call('getSharedManifest', id)
      return new Response(new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip'))).json()
    },
    ...([PEERS, id] as const),
  )
}

export async function shareGame(launcher: Launcher, path: string) {
  const manifest: InstanceManifest = await launcher.call('InstanceManifestService', 'getInstanceManifest', { path, hashes: ['sha1'] })
  await launcher.call(PEERS, 'shareInstance', { instancePath: path, manifest })
}
