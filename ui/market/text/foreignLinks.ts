import { useLocalStorage } from '@vueuse/core'
import { useDialog } from '../../shell/dialogs/useDialog.ts'

/** The hosts whose links the user wants to open without a question. */
export const useTrustedSites = () => useLocalStorage<string[]>('trustedSites', [], { writeDefaults: false })

/** Opens an address that somebody else wrote in the user's browser, once the user has agreed. */
export function useForeignLinks() {
  const trustedSites = useTrustedSites()
  const { show: ask } = useDialog('open-link')
  return (address: string) => {
    if (trustedSites.value.includes(new URL(address).host)) window.open(address, 'browser')
    else ask(address)
  }
}
