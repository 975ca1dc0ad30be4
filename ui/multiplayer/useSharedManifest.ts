import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { PeerServiceKey } from '#shared/services/keys'
import { ExplainedFailure } from '../shell/notifications/ExplainedFailure.ts'
import { useService } from '../shell/services/useService.ts'

/** Asks for what a connected player shares, with the list of its files. */
export function useSharedManifest() {
  const { getSharedManifest } = useService(PeerServiceKey)

  /** Fails when the player has gone or shares nothing any more. */
  return async function loadManifest(connection: string): Promise<InstanceManifest> {
    const packed = await getSharedManifest(connection)
    if (!packed) throw new ExplainedFailure('multiplayer.sharingEnded', {})
    const text = new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip'))
    return new Response(text).json()
  }
}
