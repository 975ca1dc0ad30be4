import { computed, type Ref } from 'vue'
import { injection } from '../../shell/models/injection.ts'
import { useOneAtATime } from '../../shell/util/useOneAtATime.ts'
import { kModrinthAuthenticatedApi } from './useModrinthAuthenticatedApi.ts'

/** Whether the user follows a project on Modrinth, and a function to change that. */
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

/** The user's collections that contain a project, and a function to change that. */
export function useModrinthCollection(projectId: Ref<string>) {
  const account = injection(kModrinthAuthenticatedApi)
  const { isBusy, run } = useOneAtATime()
  const holders = computed(() => account.collections.value?.filter(({ projects }) => projects.includes(projectId.value)).map(({ id }) => id) ?? [])
  return {
    /** Ids of the collections that contain the project. */
    holders,
    loadingCollections: computed(() => isBusy.value || account.isValidatingCollections.value),
    /** Adds the project to a collection, or removes it when it is there already. */
    onAddOrRemove: (collectionId: string) =>
      run(async () => {
        if (!projectId.value) return
        const change = holders.value.includes(collectionId) ? account.removeFromCollection : account.addToCollection
        await change(collectionId, projectId.value)
      }),
  }
}
