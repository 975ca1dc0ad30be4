import { computed, watch, type InjectionKey, type Ref } from 'vue'
import type { GameProfileAndTexture } from '#shared/accounts/UserProfile'
import { PeerServiceKey } from '#shared/services/keys'
import { PeerState } from '#shared/state/PeerState'
import { useRefreshable } from '../shell/services/useRefreshable.ts'
import { useService } from '../shell/services/useService.ts'
import { useSharedState } from '../shell/services/useSharedState.ts'
import { toPlayerInfo } from './toPlayerInfo.ts'
import { useOtherExposedPorts } from './useOtherExposedPorts.ts'
import { usePeerPreferences } from './usePeerPreferences.ts'

type PeerStateModel = ReturnType<typeof usePeerState>
export const kPeerState: InjectionKey<PeerStateModel> = Symbol('PeerState')

/** The connections to other players, and their actions, for the window that connects players. */
export function usePeerState(gameProfile: Ref<GameProfileAndTexture>) {
  const { multiplayer } = window
  const { getPeerState, exposePort, unexposePort } = useService(PeerServiceKey)
  const { state } = useSharedState(getPeerState, PeerState)
  const connections = computed(() => state.value?.connections ?? [])
  const ips = computed(() => state.value?.ips ?? [])

  watch(gameProfile, (profile) => void multiplayer.setUserInfo(toPlayerInfo(profile)), { immediate: true })

  const { refresh: refreshNatType, refreshing: refreshingNatType } = useRefreshable(() => multiplayer.refreshNat())

  return {
    connections,
    /** A machine whose public address is known is not blocked: its router only rejects unexpected connections. */
    natType: computed(() => {
      const { natType = 'Unknown' } = state.value ?? {}
      return natType === 'Blocked' && ips.value.length > 0 ? 'Symmetric NAT' : natType
    }),
    refreshNatType,
    refreshingNatType,
    device: computed(() => state.value?.natDeviceInfo),
    ips,
    validIceServers: computed(() => state.value?.validIceServers ?? []),
    turnservers: computed(() => state.value?.turnservers ?? {}),
    /** Response times of the servers that help to connect players, in ms, by the id of the server. */
    icePings: computed(() => state.value?.icsServersPings ?? {}),

    group: computed(() => state.value?.group ?? ''),
    groupState: computed(() => state.value?.groupState || 'closed'),
    groupError: computed(() => state.value?.groupError),
    /** Response time of the group's server, in ms. NaN before the first measurement, like `groupLastTimestamp`. */
    groupPing: computed(() => state.value?.ping || NaN),
    groupLastTimestamp: computed(() => state.value?.timestamp || NaN),

    exposedPorts: computed(() => (state.value?.exposedPorts ?? []).map(([port]) => port)),
    otherExposedPorts: useOtherExposedPorts(connections),
    exposePort,
    unexposePort,

    preferences: usePeerPreferences(),
    initiate: () => multiplayer.initiate(),
    setRemoteDescription: (type: 'offer' | 'answer', description: string) => multiplayer.setRemoteDescription({ description, type }),
    drop: (id: string) => multiplayer.drop(id),
    joinGroup: (id: string) => multiplayer.joinGroup(id),
    leaveGroup: () => multiplayer.leaveGroup(),
  }
}
