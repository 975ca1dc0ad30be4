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

/** What is said of a server until it answers. */
const PINGING = { version: { name: 'server.ping', protocol: -1 }, players: UNKNOWN_STATUS.players, description: 'serverStatus.ping', ping: 0 }

/** What servers said last, by host and port, so that their pictures are there at the next start. */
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

/** Earlier versions kept answers as they came. */
const readCache = (text: string) => Object.fromEntries(Object.entries(JSON.parse(text)).map(([server, status]) => [server, readServerStatus(status)]))

/** How the server of an instance is. Nobody is asked before `refresh`. */
export function useInstanceServerStatus(instance: MaybeRefOrGetter<Pick<Instance, 'server'>>) {
  const { pingServer } = useService(ServerStatusServiceKey)
  const { t, te } = useI18n()
  const cache = injection(kServerStatusCache)
  const pinging = ref(false)

  const server = computed(() => toValue(instance).server)
  const key = computed(() => `${server.value?.host ?? ''}:${server.value?.port ?? SERVER_PORT}`)

  // What the launcher says of a server is kept as keys of messages, since the language can change.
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
