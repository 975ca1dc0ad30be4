import { onMounted, ref } from 'vue'
import { BaseServiceKey } from '#shared/services/keys'
import { useService } from '../services/useService.ts'

/** The folder in which the games live. */
export function useGameDataDirectory() {
  const { getGameDataDirectory, migrate, openDirectory } = useService(BaseServiceKey)
  /** Empty until it is known. */
  const root = ref('')
  onMounted(async () => (root.value = await getGameDataDirectory()))
  return {
    root,
    /** Starts the launcher again to move the games. Comes back only when the folder is not fit for them. */
    setGameDirectory: (destination: string) => migrate({ destination }),
    showGameDirectory: () => void (root.value && openDirectory(root.value)),
  }
}
