/*
 * Ties one project to the injected Modrinth account: whether the user follows it, and which of
 * their collections hold it. The project id is read anew at each use, so the state and the actions
 * keep up when the ref moves to another project. Actions go through a `useOneAtATime` runner, and
 * its busy flag is joined with the account's loading flags.
 */
import { computed, type Ref } from 'vue'
import { injection } from '../../shell/models/injection.ts'
import { useOneAtATime } from '../../shell/util/useOneAtATime.ts'
import { kModrinthAuthenticatedApi } from './useModrinthAuthenticatedApi.ts'

export function useModrinthFollow(projectId: Ref<string>) {
  const account = injection(kModrinthAuthenticatedApi)
  const { isBusy, run } = useOneAtATime()
  // Also false while the followed projects are not loaded, as the account then looks in an empty
  // set.
  const isFollowed = computed(() => account.isFollowed(projectId.value))
  return {
    isFollowed,
    following: computed(() => isBusy.value || account.isValidatingUser.value || account.isValidatingFollows.value),
    onFollow: () =>
      run(async () => {
        // Stops before the account is called, so an empty id opens no sign-in dialog.
        if (!projectId.value) return
        await (isFollowed.value ? account.unfollowProject(projectId.value) : account.followProject(projectId.value))
      }),
  }
}

export function useModrinthCollection(projectId: Ref<string>) {
  const account = injection(kModrinthAuthenticatedApi)
  const { isBusy, run } = useOneAtATime()
  // With collections x holding [a, b] and y holding [b], project b gives [x, y] and a gives [x].
  // Empty until the collections are loaded.
  const holders = computed(() => account.collections.value?.filter(({ projects }) => projects.includes(projectId.value)).map(({ id }) => id) ?? [])
  return {
    holders,
    loadingCollections: computed(() => isBusy.value || account.isValidatingCollections.value),
    onAddOrRemove: (collectionId: string) =>
      run(async () => {
        if (!projectId.value) return
        // The method is called apart from `account`. This works as long as the account's methods
        // use their closure and not `this`.
        const change = holders.value.includes(collectionId) ? account.removeFromCollection : account.addToCollection
        await change(collectionId, projectId.value)
      }),
  }
}
