import { shallowRef } from 'vue'
import { LaunchServiceKey } from '#shared/services/keys'
import type { GameProcess } from '#shared/services/LaunchService'
import { useService } from '../shell/services/useService.ts'

/** The games that run, whoever started them. */
export function useGameProcesses() {
  const { getGameProcesses, on } = useService(LaunchServiceKey)
  const processes = shallowRef<GameProcess[]>([])

  let latest: Promise<void> | undefined
  /** Settles once the games that run now are known. */
  function refresh(): Promise<void> {
    const request: Promise<void> = getGameProcesses().then((answer) => {
      // A game may have ended since an older answer was given.
      if (request !== latest) return latest
      processes.value = answer
      return undefined
    })
    return (latest = request)
  }
  for (const event of ['minecraft-start', 'minecraft-window-ready', 'minecraft-exit'] as const) on(event, () => void refresh())
  void refresh()

  return { processes, refresh }
}
