import { computed, onScopeDispose, reactive, type Ref } from 'vue'
import type { PeerPort } from '#shared/services/PeerService'
import type { PeerConnection } from '#shared/state/PeerState'
import { getPeerName } from './getPeerName.ts'

/** Time after its last announcement until a friend's port counts as closed, in ms. Open ports are announced every 1.5 seconds. */
const LIFETIME = 4000

/** Ports that friends have made accessible, with the friends' names. They are open on this machine. */
export function useOtherExposedPorts(connections: Ref<PeerConnection[]>) {
  const heard = reactive(new Map<string, PeerPort & { time: number }>())
  const { multiplayer } = window

  const onPort = ({ port, session }: PeerPort) => void heard.set(`${port} ${session}`, { port, session, time: Date.now() })
  multiplayer.on('lan', onPort)
  const timer = setInterval(() => {
    for (const [key, { time }] of heard) if (Date.now() - time >= LIFETIME) heard.delete(key)
  }, 1000)
  onScopeDispose(() => {
    clearInterval(timer)
    multiplayer.removeListener('lan', onPort)
  })

  return computed(() => [...heard.values()].map(({ port, session }) => ({ port, user: getPeerName(connections.value, session) })))
}
