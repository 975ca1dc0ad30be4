import { computed, reactive, watch, type Ref } from 'vue'
import type { Settings } from '#shared/state/Settings'
import { parseProxy, writeProxy, type ProxyAddress } from './proxyAddress.ts'

/** The proxy of the settings in two fields. The first may also take a whole address: that is how others hand it out. */
export function useProxyFields(state: Readonly<Ref<Pick<Settings, 'httpProxy' | 'httpProxySet'> | undefined>>) {
  const proxy = reactive({ host: '', port: '' })
  /** What the settings hold, as far as the fields know. It may hold a name and a password, which stand in no field. */
  let shown: ProxyAddress | undefined

  function show(address?: ProxyAddress) {
    shown = address
    Object.assign(proxy, { host: address?.host ?? '', port: address?.port ?? '' })
  }

  function read(): ProxyAddress | undefined {
    const typed = parseProxy(proxy.host)
    if (!typed) return undefined
    const start = typed.host === proxy.host.trim() && typed.host === shown?.host ? shown.start : typed.start
    return parseProxy(writeProxy({ start, host: typed.host, port: typed.port || proxy.port.trim() }))
  }

  const isEmpty = () => !proxy.host.trim() && !proxy.port.trim()
  /** The field that keeps the two from making an address. */
  const invalidProxyField = computed(() => {
    if (isEmpty() || read()) return undefined
    return parseProxy(proxy.host) ? 'port' : 'host'
  })

  watch(
    () => state.value?.httpProxy,
    (address = '') => {
      const typed = read()
      // What comes back is left as the user is typing it.
      if (typed && address === writeProxy(typed)) shown = typed
      else show(parseProxy(address))
    },
    { immediate: true },
  )

  /** Writes what the user has changed, unless it makes no address. */
  function saveProxy() {
    const isChanged = proxy.host !== (shown?.host ?? '') || proxy.port !== (shown?.port ?? '')
    if (!state.value || !isChanged || invalidProxyField.value) return
    const typed = read()
    const address = typed ? writeProxy(typed) : ''
    if (address !== state.value.httpProxy) state.value.httpProxySet(address)
  }

  /** Takes a whole address apart, once the user has left its field. */
  function settleProxy() {
    saveProxy()
    const typed = read()
    if (typed) show(typed)
  }

  return { proxy, invalidProxyField, saveProxy, settleProxy }
}
