import { computed } from 'vue'
import { ProjectMappingServiceKey } from '#shared/services/keys'
import type { ProjectMappingServiceMethods } from '#shared/services/ProjectMappingService'
import { useService } from '../../shell/services/useService.ts'
import { useAnswer } from '../../shell/util/useAnswer.ts'

/** Name and description of a project in the user's language, and its id at the other market, if they are known. */
export function useProjectNames(
  id: () => string | number,
  lookUp: (service: ProjectMappingServiceMethods) => ReturnType<ProjectMappingServiceMethods['lookupByModrinth']>,
) {
  const service = useService(ProjectMappingServiceKey)
  const { answer, isPending } = useAnswer(
    () => String(id()),
    () => lookUp(service),
  )
  return computed(() => (isPending.value ? undefined : answer.value))
}
