import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { ModpackState } from '../state/ModpackState.ts'
import type { SharedState } from '../state/StateClass.ts'

const LOOK_EVERY = 1000
const MAX_LOOKS = 90

/** Waits until the list of the modpack's files is complete, for 90 seconds at most. */
export async function waitModpackFiles(state: SharedState<ModpackState>): Promise<InstanceFile[]> {
  if (state.ready) return state.files

  let onFiles!: (files: InstanceFile[]) => void
  let timer: ReturnType<typeof setInterval> | undefined
  try {
    return await new Promise((resolve, reject) => {
      onFiles = resolve
      state.subscribe('modpackFiles', onFiles)
      let looks = 0
      // The state is also polled: an error has no event, and a state that was received again after a reconnect sends none.
      timer = setInterval(() => {
        looks++
        if (state.ready) resolve(state.files)
        else if (state.error) reject(state.error)
        else if (looks > MAX_LOOKS) reject(new Error('Modpack is not ready'))
      }, LOOK_EVERY)
    })
  } finally {
    state.unsubscribe('modpackFiles', onFiles)
    clearInterval(timer)
  }
}
