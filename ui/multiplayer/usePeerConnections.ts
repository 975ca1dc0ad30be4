import { computed, type InjectionKey } from 'vue'
import { PeerServiceKey } from '#shared/services/keys'
import { PeerState } from '#shared/state/PeerState'
import { useService } from '../shell/services/useService.ts'
import { useSharedState } from '../shell/services/useSharedState.ts'
import { useSharingNotice } from './useSharingNotice.ts'

type PeerConnections = ReturnType<typeof usePeerConnections>
export const kPeerConnections: InjectionKey<PeerConnections> = Symbol('PeerState')

/** What the main window knows of the connections to other players. It says so when one of them shares a game. */
export function usePeerConnections() {
  const { getPeerState } = useService(PeerServiceKey)
  const { state } = useSharedState(getPeerState, PeerState)
  useSharingNotice(state)
  return { connections: computed(() => state.value?.connections ?? []) }
}
