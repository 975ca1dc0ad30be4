import { useLocalStorage } from '@vueuse/core'
import { computed, watch, type InjectionKey } from 'vue'
import { isSignInOver } from '#shared/accounts/isSignInOver'
import { EMPTY_GAME_PROFILE, EMPTY_USER } from '#shared/accounts/UserProfile'
import { UserServiceKey } from '#shared/services/keys'
import { UserState } from '#shared/state/UserState'
import { useService } from '../services/useService.ts'
import { useSharedState } from '../services/useSharedState.ts'

type UserContext = ReturnType<typeof useUserContext>
export const kUserContext: InjectionKey<UserContext> = Symbol('UserContext')

/** The user's accounts, and the one that is selected. All windows share the selection. */
export function useUserContext() {
  const { getUserState, refreshUser } = useService(UserServiceKey)
  const { state, isValidating, error } = useSharedState(getUserState, UserState)
  const users = computed(() => Object.values(state.value?.users ?? {}))

  const selectedId = useLocalStorage('selectedUserId', '', { writeDefaults: false })
  /** The selected account, or the first one if the selected one does not exist. */
  const userProfile = computed(() => state.value?.users[selectedId.value] ?? users.value[0] ?? EMPTY_USER)
  const gameProfile = computed(() => userProfile.value.profiles[userProfile.value.selectedProfile] ?? EMPTY_GAME_PROFILE)

  // Refresh an account when it is selected. Watch its id alone, as refreshing changes its record. The record also tells if the user has
  // to sign in again, so that error is ignored.
  watch(
    () => userProfile.value.id,
    (id) => id && void refreshUser(id).catch((error) => isSignInOver(error) || Promise.reject(error)),
    { immediate: true },
  )

  return {
    users,
    userProfile,
    gameProfile,
    select: (id: string) => void (selectedId.value = id),
    /** Whether the accounts have been loaded, or have failed to load. */
    ready: computed(() => !!state.value || !!error.value),
    isValidating,
    error,
  }
}
