import { until } from '@vueuse/core'
import { computed, watch, type InjectionKey } from 'vue'
import { VersionMetadataServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { useMinecraftVersionList } from './useMinecraftVersionList.ts'

export type LatestMinecraftVersion = ReturnType<typeof useLatestMinecraftVersion>
export const kLatestMinecraftVersion: InjectionKey<LatestMinecraftVersion> = Symbol('kLatestMinecraftVersion')

/** How long a new player waits for the list of versions before they get one that the launcher knows by itself. */
const PATIENCE = 5000

/** The ids of the newest versions of the game. Empty until the list of versions is there. */
export function useLatestMinecraftVersion() {
  const list = useMinecraftVersionList()
  const release = computed(() => list.release.value?.id ?? '')
  const snapshot = computed(() => list.snapshot.value?.id ?? '')

  // Only pages fetch the list; the main process needs to know for instances that name no version.
  const { setLatestMinecraft } = useService(VersionMetadataServiceKey)
  watch([release, snapshot], ([release, snapshot]) => release && void setLatestMinecraft(release, snapshot), { immediate: true })

  /** The newest release, or nothing when the list cannot be had. */
  async function findRelease(): Promise<string> {
    await until(() => !!release.value || !!list.error.value).toBe(true, { timeout: PATIENCE })
    return release.value
  }

  return { release, snapshot, findRelease }
}
