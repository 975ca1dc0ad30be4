import { computed, reactive, watch, type Ref } from 'vue'
import type { Settings } from '#shared/state/Settings'
import { parseProxy, writeProxy, type ProxyAddress } from './proxyAddress.ts'

/** Lets the user edit the proxy of the settings in two fields, host and port. The host field also accepts a complete address. */
export function useProxyFields(state: Readonly<Ref<Pick<Settings, 'httpProxy' | 'httpProxySet'> | undefined>>) {
  const proxy = reactive({ host: '', port: '' })
  /** The proxy's address in the settings when the fields were last filled. It may have a login, which the fields do not show. */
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
  const invalidProxyField = computed(() => {
    if (isEmpty() || read()) return undefined
    return parseProxy(proxy.host) ? 'port' : 'host'
  })

  watch(
    () => state.value?.httpProxy,
    (address = '') => {
      const typed = read()
      // If the settings contain the address that the user has just typed, the fields stay as they are.
      if (typed && address === writeProxy(typed)) shown = typed
      else show(parseProxy(address))
    },
    { immediate: true },
  )

  /** Saves the proxy's address if the user has changed it and it is valid. */
  function saveProxy() {
    const isChanged = proxy.host !== (shown?.host ?? '') || proxy.port !== (shown?.port ?? '')
    if (!state.value || !isChanged || invalidProxyField.value) return
    const typed = read()
    const address = typed ? writeProxy(typed) : ''
    if (address !== state.value.httpProxy) state.value.httpProxySet(address)
  }

  /** Splits a complete address in the host field into both fields. To be called when the user leaves the field. */
  function settleProxy() {
    saveProxy()
    const typed = read()
    if (typed) show(typed)
  }

  return { proxy, invalidProxyField, saveProxy, settleProxy }
}
