import { computed } from 'vue'
import { useStreamerMode } from './streamerMode.ts'

const MASK = '***'

/** How games log the addresses of players and servers. Numbers need a port: versions have four of them, too. */
const LOGGED_ADDRESSES = [
  /(?<![\w.-])([\w.-]*\/)?\d{1,3}(\.\d{1,3}){3}(?=:\d)/g,
  /(?<![\w.-])[\w.-]*\/\[?(?=[\da-f]*::|([\da-f]+:){7})[\da-f:]+/gi,
  /(?<=Connecting to )\S+(?=, \d)/g,
]

export const maskLoggedAddresses = (text: string) => LOGGED_ADDRESSES.reduce((masked, address) => masked.replace(address, MASK), text)

/** Leaves the start of an e-mail address, and its host. Other account names tell nothing that needs hiding. */
export const maskAccountName = (name: string) => name.replace(/^([^@]{0,2})[^@]*(?=@)/, `$1${MASK}`)

/** What the launcher hides in Streaming Mode, while others watch the screen. */
export function useMask() {
  const isStreaming = useStreamerMode()
  return {
    maskName: (name: string) => (isStreaming.value ? maskAccountName(name) : name),
    maskLog: (text: string) => (isStreaming.value ? maskLoggedAddresses(text) : text),
    maskAddress: (address: string) => (isStreaming.value ? MASK : address),
    /** The type of fields for account names and addresses. */
    maskedType: computed(() => (isStreaming.value ? 'password' : 'text')),
  }
}
