import { useLocalStorage } from '@vueuse/core'
import type { UserProfile } from '#shared/accounts/UserProfile'

interface KnownLogin {
  name: string
  authority: string
}

/** Puts a login first in the history, so that the next sign-in form suggests it. */
export const rememberName = (history: KnownLogin[], login: KnownLogin) => [
  login,
  ...history.filter(({ name, authority }) => name !== login.name || authority !== login.authority),
]

export const keepNamesOf = (history: KnownLogin[], users: Pick<UserProfile, 'username' | 'authority'>[]) =>
  history.filter(({ name, authority }) => users.some((user) => user.authority === authority && user.username.toLowerCase() === name.toLowerCase()))

/** The authorities and user names of earlier sign-ins, so that users need not type them again. */
export function useLoginHistory() {
  const history = useLocalStorage<KnownLogin[]>('loginAuthorityHistory', [], { writeDefaults: false })
  return {
    lastAuthority: useLocalStorage('loginLastAuthAuthority', '', { writeDefaults: false }),
    getLastName: (at: string) => history.value.find(({ authority }) => authority === at)?.name ?? '',
    remember: (login: KnownLogin) => void (history.value = rememberName(history.value, login)),
    /** Removes all names but those of the given accounts. */
    forget: (users: UserProfile[]) => void (history.value = keepNamesOf(history.value, users)),
  }
}
