import { computed, type InjectionKey } from 'vue'
import { VersionServiceKey } from '#shared/services/keys'
import { LocalVersions as LocalVersionsState } from '#shared/state/LocalVersions'
import { useService } from '../services/useService.ts'
import { useSharedState } from '../services/useSharedState.ts'

export type LocalVersions = ReturnType<typeof useLocalVersions>
export const kLocalVersions: InjectionKey<LocalVersions> = Symbol('LocalVersions')

export function useLocalVersions() {
  const { getLocalVersions } = useService(VersionServiceKey)
  const { state, isValidating, error } = useSharedState(getLocalVersions, LocalVersionsState)
  return {
    versions: computed(() => state.value?.local ?? []),
    servers: computed(() => state.value?.servers ?? []),
    /** Whether the list of installed game versions has been loaded, or has failed to load. */
    ready: computed(() => !!state.value || !!error.value),
    isValidating,
    error,
  }
}
