import { onMounted, ref } from 'vue'
import { BaseServiceKey } from '#shared/services/keys'
import { useService } from '../services/useService.ts'

export function useGameDataDirectory() {
  const { getGameDataDirectory, migrate, openDirectory } = useService(BaseServiceKey)
  /** Path of the game data folder. Empty until the main process has answered. */
  const root = ref('')
  onMounted(async () => (root.value = await getGameDataDirectory()))
  return {
    root,
    /** Restarts the launcher to move the folder. Fails if the destination is unsuitable. */
    setGameDirectory: (destination: string) => migrate({ destination }),
    showGameDirectory: () => void (root.value && openDirectory(root.value)),
  }
}
