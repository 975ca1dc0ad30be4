import { computed } from 'vue'
import { useStreamerMode } from './streamerMode.ts'

const MASK = '***'

/**
 * Addresses of players and servers in the logs of games, to be masked. An IPv4 address needs a port, as versions may have four
 * numbers, too.
 */
const LOGGED_ADDRESSES = [
  /(?<![\w.-])([\w.-]*\/)?\d{1,3}(\.\d{1,3}){3}(?=:\d)/g,
  /(?<![\w.-])[\w.-]*\/\[?(?=[\da-f]*::|([\da-f]+:){7})[\da-f:]+/gi,
  /(?<=Connecting to )\S+(?=, \d)/g,
]

export const maskLoggedAddresses = (text: string) => LOGGED_ADDRESSES.reduce((masked, address) => masked.replace(address, MASK), text)

/** Masks an e-mail address except for its first two characters and its host. Other account names contain nothing private. */
export const maskAccountName = (name: string) => name.replace(/^([^@]{0,2})[^@]*(?=@)/, `$1${MASK}`)

/** Masks private data in Streaming Mode, in which others see the user's screen. */
export function useMask() {
  const isStreaming = useStreamerMode()
  return {
    maskName: (name: string) => (isStreaming.value ? maskAccountName(name) : name),
    maskLog: (text: string) => (isStreaming.value ? maskLoggedAddresses(text) : text),
    maskAddress: (address: string) => (isStreaming.value ? MASK : address),
    /** Type of input fields for account names and addresses, which hides their text in Streaming Mode. */
    maskedType: computed(() => (isStreaming.value ? 'password' : 'text')),
  }
}
