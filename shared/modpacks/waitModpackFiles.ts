import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { ModpackState } from '../state/ModpackState.ts'
import type { SharedState } from '../state/StateClass.ts'

const LOOK_EVERY = 1000
const MAX_LOOKS = 90

/** Waits until the modpack's files are known, for a minute and a half at most. */
export async function waitModpackFiles(state: SharedState<ModpackState>): Promise<InstanceFile[]> {
  if (state.ready) return state.files

  let onFiles!: (files: InstanceFile[]) => void
  let timer: ReturnType<typeof setInterval> | undefined
  try {
    return await new Promise((resolve, reject) => {
      onFiles = resolve
      state.subscribe('modpackFiles', onFiles)
      let looks = 0
      // An error has no event of its own, and a state that was received anew tells of no change.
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
