import { useLocalStorage } from '@vueuse/core'
import type { UserProfile } from '#shared/accounts/UserProfile'

/** A name that a player signed in with, and where. */
interface KnownLogin {
  name: string
  authority: string
}

/** Puts a login first, where the next form finds it. */
export const rememberName = (history: KnownLogin[], login: KnownLogin) => [
  login,
  ...history.filter(({ name, authority }) => name !== login.name || authority !== login.authority),
]

/** Leaves out the names that no account has, or has any more. */
export const keepNamesOf = (history: KnownLogin[], users: Pick<UserProfile, 'username' | 'authority'>[]) =>
  history.filter(({ name, authority }) => users.some((user) => user.authority === authority && user.username.toLowerCase() === name.toLowerCase()))

/** Where and under which names players signed in on this machine, so that they need not type it again. */
export function useLoginHistory() {
  const history = useLocalStorage<KnownLogin[]>('loginAuthorityHistory', [], { writeDefaults: false })
  return {
    lastAuthority: useLocalStorage('loginLastAuthAuthority', '', { writeDefaults: false }),
    getLastName: (at: string) => history.value.find(({ authority }) => authority === at)?.name ?? '',
    remember: (login: KnownLogin) => void (history.value = rememberName(history.value, login)),
    /** For whoever wants to leave no trace of an account; with those that stay. */
    forget: (users: UserProfile[]) => void (history.value = keepNamesOf(history.value, users)),
  }
}
