import { computed, watch, type InjectionKey, type Ref } from 'vue'
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { PeerServiceKey } from '#shared/services/keys'
import { PeerState } from '#shared/state/PeerState'
import { useService } from '../shell/services/useService.ts'
import { useSharedState } from '../shell/services/useSharedState.ts'
import { toPlayerInfo } from './toPlayerInfo.ts'
import { useSharingNotice } from './useSharingNotice.ts'

type PeerConnections = ReturnType<typeof usePeerConnections>
export const kPeerConnections: InjectionKey<PeerConnections> = Symbol('PeerState')

/** The connections to other players, for the main window. Shows a notice when one of them shares an instance. */
export function usePeerConnections(gameProfile: Ref<GameProfileAndTexture>) {
  const { getPeerState, setUserInfo } = useService(PeerServiceKey)
  const { state } = useSharedState(getPeerState, PeerState)
  const connections = computed(() => state.value?.connections ?? [])
  useSharingNotice(state)

  // The window that connects players sends the profile, too, but connections remain when it is closed.
  watch(gameProfile, (profile) => {
    if (connections.value.length || state.value?.group) void setUserInfo(toPlayerInfo(profile))
  })
  return { connections }
}
