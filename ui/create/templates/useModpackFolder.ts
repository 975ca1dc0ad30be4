/*
 * Passes the modpack service's `watchModpackFolder` and the `ResourceState` class to
 * `useSharedState`, and returns the result.
 */
import { ModpackServiceKey } from '#shared/services/keys'
import { ResourceState } from '#shared/state/ResourceState'
import { useService } from '../../shell/services/useService.ts'
import { useSharedState } from '../../shell/services/useSharedState.ts'

export function useModpackFolder() {
  const { watchModpackFolder } = useService(ModpackServiceKey)
  return useSharedState(watchModpackFolder, ResourceState)
}
