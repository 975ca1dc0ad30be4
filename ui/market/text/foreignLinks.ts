import { useLocalStorage } from '@vueuse/core'
import { useDialog } from '../../shell/dialogs/useDialog.ts'

/** Hosts that the user trusts: links to them are opened without a question. */
export const useTrustedSites = () => useLocalStorage<string[]>('trustedSites', [], { writeDefaults: false })

/** Opens a link from an untrusted text in the browser. Asks first, unless the user trusts its host. */
export function useForeignLinks() {
  const trustedSites = useTrustedSites()
  const { show: ask } = useDialog('open-link')
  return (address: string) => {
    if (trustedSites.value.includes(new URL(address).host)) window.open(address, 'browser')
    else ask(address)
  }
}
