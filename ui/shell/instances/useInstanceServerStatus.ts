import { useLocalStorage } from '@vueuse/core'
import { computed, ref, toValue, type InjectionKey, type MaybeRefOrGetter, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { Instance } from '#shared/instances/Instance'
import { SERVER_PORT } from '#shared/servers/serverPort'
import { UNKNOWN_STATUS, type ServerStatus } from '#shared/servers/ServerStatus'
import { ServerStatusServiceKey } from '#shared/services/keys'
import { injection } from '../models/injection.ts'
import { useService } from '../services/useService.ts'
import { readServerStatus } from './readServerStatus.ts'

/** Status that is shown until the server answers. Its texts are keys of translations. */
const PINGING = { version: { name: 'server.ping', protocol: -1 }, players: UNKNOWN_STATUS.players, description: 'serverStatus.ping', ping: 0 }

/** Last known status of each server, by host and port. Stored, so that the icons of servers appear at once after the next start. */
export const kServerStatusCache: InjectionKey<Ref<Record<string, ServerStatus>>> = Symbol('ServerStatusCache')
export const useServerStatusCache = () =>
  useLocalStorage<Record<string, ServerStatus>>(
    'serverStatusCache',
    {},
    {
      writeDefaults: false,
      serializer: { read: readCache, write: JSON.stringify },
    },
  )

/** Reads the stored status of each server. Earlier versions have stored the servers' answers unchecked, so check them now. */
const readCache = (text: string) => Object.fromEntries(Object.entries(JSON.parse(text)).map(([server, status]) => [server, readServerStatus(status)]))

/** Status of an instance's server. Only `refresh` sends a request. */
export function useInstanceServerStatus(instance: MaybeRefOrGetter<Pick<Instance, 'server'>>) {
  const { pingServer } = useService(ServerStatusServiceKey)
  const { t, te } = useI18n()
  const cache = injection(kServerStatusCache)
  const pinging = ref(false)

  const server = computed(() => toValue(instance).server)
  const key = computed(() => `${server.value?.host ?? ''}:${server.value?.port ?? SERVER_PORT}`)

  // The launcher's own texts are stored as keys of translations, as the user may change the language.
  const translate = <Text>(text: Text) => (typeof text === 'string' && te(text) ? t(text) : text)
  const status = computed((): ServerStatus => {
    const last = cache.value[key.value] ?? UNKNOWN_STATUS
    const { version, description, ...others } = pinging.value ? { ...last, ...PINGING } : last
    return { ...others, version: { ...version, name: translate(version.name) }, description: translate(description) }
  })

  async function refresh() {
    if (!server.value?.host) return
    const asked = key.value
    pinging.value = true
    try {
      cache.value[asked] = readServerStatus(await pingServer({ ...server.value, protocol: SERVER_PORT }))
    } finally {
      pinging.value = false
    }
  }

  return { status, pinging, refresh }
}
