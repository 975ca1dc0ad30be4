import { useLocalStorage } from '@vueuse/core'
import { watchEffect } from 'vue'
import type { PeerPreferences } from '#shared/services/PeerService'

/** What the player chose for the connections. It holds from the moment the window is there. */
export function usePeerPreferences() {
  const kernel = useLocalStorage<PeerPreferences['kernel']>('peerKernel', 'node-datachannel', { writeDefaults: false })
  const allowTurn = useLocalStorage('peerAllowTurn', false, { writeDefaults: false })
  const preferredTurn = useLocalStorage('peerPreferredTurn', '', { writeDefaults: false })

  watchEffect(() => {
    void window.multiplayer.setPreferences({ kernel: kernel.value, allowTurn: allowTurn.value, preferredTurn: preferredTurn.value ?? '' })
  })
  return { kernel, allowTurn, preferredTurn }
}
