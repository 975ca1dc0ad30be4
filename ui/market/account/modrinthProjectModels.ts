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
  const holders = computed(() => account.collections.value?.filter(({ projects }) => projects.includes(projectId.value)).map(({ id }) => id) ?? [])
  return {
    /** The ids of those that have it. */
    holders,
    loadingCollections: computed(() => isBusy.value || account.isValidatingCollections.value),
    /** Puts the project into a collection, or takes it out of that one. */
    onAddOrRemove: (collectionId: string) =>
      run(async () => {
        if (!projectId.value) return
        const change = holders.value.includes(collectionId) ? account.removeFromCollection : account.addToCollection
        await change(collectionId, projectId.value)
      }),
  }
}
