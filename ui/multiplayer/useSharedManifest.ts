import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { PeerServiceKey } from '#shared/services/keys'
import { ExplainedFailure } from '../shell/notifications/ExplainedFailure.ts'
import { useService } from '../shell/services/useService.ts'

export function useSharedManifest() {
  const { getSharedManifest } = useService(PeerServiceKey)

  /** Loads the list of files that a connected player shares. Throws when the player has gone, or has stopped sharing. */
  return async function loadManifest(connection: string): Promise<InstanceManifest> {
    const packed = await getSharedManifest(connection)
    if (!packed) throw new ExplainedFailure('multiplayer.sharingEnded', {})
    const text = new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip'))
    return new Response(text).json()
  }
}
