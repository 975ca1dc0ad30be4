import { until } from '@vueuse/core'
import { computed, watch, type InjectionKey } from 'vue'
import { VersionMetadataServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { useMinecraftVersionList } from './useMinecraftVersionList.ts'

export type LatestMinecraftVersion = ReturnType<typeof useLatestMinecraftVersion>
export const kLatestMinecraftVersion: InjectionKey<LatestMinecraftVersion> = Symbol('kLatestMinecraftVersion')

/** Timeout for the list of versions at the first start, in ms. Without the list, the launcher uses a version that it knows itself. */
const PATIENCE = 5000

/** Ids of the newest versions of the game. Empty until the list of versions has been loaded. */
export function useLatestMinecraftVersion() {
  const list = useMinecraftVersionList()
  const release = computed(() => list.release.value?.id ?? '')
  const snapshot = computed(() => list.snapshot.value?.id ?? '')

  // The main process does not fetch the list, but needs the newest version for instances that name none.
  const { setLatestMinecraft } = useService(VersionMetadataServiceKey)
  watch([release, snapshot], ([release, snapshot]) => release && void setLatestMinecraft(release, snapshot), { immediate: true })

  /** Returns the newest release, or an empty string if the list is unavailable. */
  async function findRelease(): Promise<string> {
    await until(() => !!release.value || !!list.error.value).toBe(true, { timeout: PATIENCE })
    return release.value
  }

  return { release, snapshot, findRelease }
}
