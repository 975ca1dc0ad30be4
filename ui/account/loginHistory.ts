import { useLocalStorage } from '@vueuse/core'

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

/** Where and under which names players signed in on this machine, so that they need not type it again. */
export function useLoginHistory() {
  const history = useLocalStorage<KnownLogin[]>('loginAuthorityHistory', [], { writeDefaults: false })
  return {
    lastAuthority: useLocalStorage('loginLastAuthAuthority', '', { writeDefaults: false }),
    getLastName: (at: string) => history.value.find(({ authority }) => authority === at)?.name ?? '',
    remember: (login: KnownLogin) => void (history.value = rememberName(history.value, login)),
  }
}
