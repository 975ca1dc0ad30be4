import { ref, type InjectionKey } from 'vue'

export type LatestMinecraftVersion = ReturnType<typeof useLatestMinecraftVersion>
export const kLatestMinecraftVersion: InjectionKey<LatestMinecraftVersion> = Symbol('kLatestMinecraftVersion')

/** The ids of the newest versions of the game. Empty until somebody has fetched the list of versions. */
export function useLatestMinecraftVersion() {
  const release = ref('')
  const snapshot = ref('')
  function setLatestMinecraft(latestRelease: string, latestSnapshot: string) {
    release.value = latestRelease
    snapshot.value = latestSnapshot
  }
  return { release, snapshot, setLatestMinecraft }
}
