import { shallowRef } from 'vue'
import { LaunchServiceKey } from '#shared/services/keys'
import type { GameProcess } from '#shared/services/LaunchService'
import { useService } from '../shell/services/useService.ts'

/** All running games, also those that were not started in this window. */
export function useGameProcesses() {
  const { getGameProcesses, on } = useService(LaunchServiceKey)
  const processes = shallowRef<GameProcess[]>([])

  let latest: Promise<void> | undefined
  /** Updates the list of running games. Resolves when it has all games that are running now. */
  function refresh(): Promise<void> {
    const request: Promise<void> = getGameProcesses().then((answer) => {
      // If the list has been requested again meanwhile, use that newer answer.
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
