import { shallowRef } from 'vue'
import { LaunchServiceKey } from '#shared/services/keys'
import type { GameProcess } from '#shared/services/LaunchService'
import { useService } from '../shell/services/useService.ts'

/** The games that run, whoever started them. */
export function useGameProcesses() {
  const { getGameProcesses, on } = useService(LaunchServiceKey)
  const processes = shallowRef<GameProcess[]>([])

  let latest = 0
  async function refresh() {
    const request = ++latest
    const answer = await getGameProcesses()
    // A game may have ended since an older answer was given.
    if (request === latest) processes.value = answer
  }
  for (const event of ['minecraft-start', 'minecraft-window-ready', 'minecraft-exit'] as const) on(event, () => void refresh())
  void refresh()

  return { processes, refresh }
}
