/** Message from the page to the host. */
export type PageMessage =
  | { type: 'invoke'; id: number; channel: string; args: unknown[] }
  | { type: 'path'; id: number }
  /** The page wants to open an address in another window or program. */
  | { type: 'open'; url: string; frameName: string; features: string }
  /** The page is ready and its window can be shown. */
  | { type: 'ready' }
  /** The window may have been moved, resized, minimized or focused. */
  | { type: 'window'; hasFocus: boolean }
  | { type: 'theme'; isDark: boolean }
  | { type: 'notification-click'; id: number }

/** Message from the host to the page. */
export type HostMessage =
  { type: 'answer'; id: number; result: unknown } | { type: 'failure'; id: number; error: unknown } | { type: 'push'; channel: string; args: unknown[] }

/** Name of the function in the page that sends a text to the host. */
export const BINDING = '__tarqPost'

/** Name of the object in the page whose methods the host calls. */
export const PAGE_OBJECT = '__tarqPage'

export interface PageObject {
  receive(messages: string[]): void
  /** Fetches messages that are too long for the control channel. */
  fetchMessages(url: string): Promise<void>
  takeFile(id: number): File | undefined
  notify(id: number, title: string, options: NotificationOptions): void
}
