import { computed } from 'vue'
import { ProjectMappingServiceKey } from '#shared/services/keys'
import type { ProjectMappingServiceMethods } from '#shared/services/ProjectMappingService'
import { useService } from '../../shell/services/useService.ts'
import { useAnswer } from '../../shell/util/useAnswer.ts'

/** What a project is called in the user's language, and what the other market calls it, as far as that is known. */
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
