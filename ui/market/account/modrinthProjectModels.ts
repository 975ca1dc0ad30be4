import { computed, type Ref } from 'vue'
import { injection } from '../../shell/models/injection.ts'
import { useOneAtATime } from '../../shell/util/useOneAtATime.ts'
import { kModrinthAuthenticatedApi } from './useModrinthAuthenticatedApi.ts'

/** Whether the user follows a project on Modrinth, and the way to change it. */
export function useModrinthFollow(projectId: Ref<string>) {
  const account = injection(kModrinthAuthenticatedApi)
  const { isBusy, run } = useOneAtATime()
  const isFollowed = computed(() => account.isFollowed(projectId.value))
  return {
    isFollowed,
    following: computed(() => isBusy.value || account.isValidatingUser.value || account.isValidatingFollows.value),
    onFollow: () =>
      run(async () => {
        if (!projectId.value) return
        await (isFollowed.value ? account.unfollowProject(projectId.value) : account.followProject(projectId.value))
      }),
  }
}

/** In which of the user's collections a project is, and the way to change it. */
export function useModrinthCollection(projectId: Ref<string>) {
  const account = injection(kModrinthAuthenticatedApi)
  const { isBusy, run } = useOneAtATime()
  const collectionId = computed(() => account.collections.value?.find(({ projects }) => projects.includes(projectId.value))?.id)
  return {
    collectionId,
    loadingCollections: computed(() => isBusy.value || account.isValidatingCollections.value),
    /** @param target the collection to add the project to; left out, it is taken out of the one that has it */
    onAddOrRemove: (target?: string) =>
      run(async () => {
        if (!projectId.value) return
        await (target ? account.addToCollection(target, projectId.value) : account.removeFromCollection(collectionId.value, projectId.value))
      }),
  }
}
