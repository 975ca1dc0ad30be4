import { useLocalStorage } from '@vueuse/core'
import { watchEffect } from 'vue'

/** What the player chose for the connections. It holds from the moment the window is there. */
export function usePeerPreferences() {
  const allowTurn = useLocalStorage('peerAllowTurn', false, { writeDefaults: false })
  const preferredTurn = useLocalStorage('peerPreferredTurn', '', { writeDefaults: false })

  watchEffect(() => {
    void window.multiplayer.setPreferences({ kernel: 'node-datachannel', allowTurn: allowTurn.value, preferredTurn: preferredTurn.value ?? '' })
  })
  return { allowTurn, preferredTurn }
}
