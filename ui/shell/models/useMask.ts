import { computed } from 'vue'
import { useStreamerMode } from './streamerMode.ts'

const MASK = '***'

const SECRETS: [secret: RegExp, mask: string][] = [
  // Most of an e-mail address. Other names tell nothing that needs hiding.
  [/(?<!\S)([^\s@]{0,2})[^\s@]*(?=@[\w-])/g, '$1***'],
  // Addresses of players and servers, as numbers or as the game names them.
  [/(?<![\w.-])([\w.-]+\/)?\d{1,3}(\.\d{1,3}){3}\b/g, MASK],
  [/(?<![\w:])(?=[\da-f:]*::|([\da-f]+:){7})[\da-f:]+(?!\w)/gi, MASK],
  [/(?<=Connecting to )\S+(?=, \d)/g, MASK],
]

export const maskSecrets = (text: string) => SECRETS.reduce((masked, [secret, mask]) => masked.replace(secret, mask), text)

/** What the launcher hides while others watch the screen. Whoever shows an account, an address or a game's log asks here. */
export function useMask() {
  const isStreaming = useStreamerMode()
  return {
    /** Leaves out what a text tells of them. */
    mask: (text: string) => (isStreaming.value ? maskSecrets(text) : text),
    maskAddress: (address: string) => (isStreaming.value ? MASK : address),
    /** The type of fields for account names and addresses. */
    maskedType: computed(() => (isStreaming.value ? 'password' : 'text')),
  }
}
