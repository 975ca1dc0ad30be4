import { useLocalStorage } from '@vueuse/core'
import { computed, shallowRef, watchEffect } from 'vue'
import type { PeerKernel } from '#shared/services/PeerService'

/** The user's settings for connections to other players. They apply as soon as the window is open. */
export function usePeerPreferences() {
  const chosenKernel = useLocalStorage<PeerKernel>('peerKernel', 'node-datachannel', { writeDefaults: false })
  const allowTurn = useLocalStorage('peerAllowTurn', false, { writeDefaults: false })
  const preferredTurn = useLocalStorage('peerPreferredTurn', '', { writeDefaults: false })

  /** WebRTC implementations that exist for this machine. */
  const kernels = shallowRef<PeerKernel[]>([])
  const kernel = computed({
    get: () => (kernels.value.includes(chosenKernel.value) ? chosenKernel.value : kernels.value[0]),
    set: (chosen) => (chosenKernel.value = chosen),
  })

  watchEffect(async () => {
    const preferences = { kernel: chosenKernel.value, allowTurn: allowTurn.value, preferredTurn: preferredTurn.value ?? '' }
    kernels.value = await window.multiplayer.setPreferences(preferences)
  })
  return { kernels, kernel, allowTurn, preferredTurn }
}
