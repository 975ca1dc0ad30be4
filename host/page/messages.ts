/** What the program in a page tells the host. */
export type PageMessage =
  | { type: 'invoke'; id: number; channel: string; args: unknown[] }
  | { type: 'path'; id: number }
  /** The page opens an address in a window of its own, or wants to open one that is not for its windows. */
  | { type: 'open'; url: string; frameName: string; features: string }
  /** The page stands: everything it begins with has run. */
  | { type: 'ready' }
  /** The window may have been moved, resized, minimized or given the focus. */
  | { type: 'window'; hasFocus: boolean }
  | { type: 'theme'; isDark: boolean }
  | { type: 'notification-click'; id: number }

/** What the host tells the program in a page. */
export type HostMessage =
  { type: 'answer'; id: number; result: unknown } | { type: 'failure'; id: number; error: unknown } | { type: 'push'; channel: string; args: unknown[] }

/** The function through which texts of the page reach the host. */
export const BINDING = '__tarqPost'

/** The object in the page through which the host reaches the page. */
export const PAGE_OBJECT = '__tarqPage'

/** The members of that object. */
export interface PageObject {
  receive(messages: string[]): void
  /** Receives what is too long for the control channel. */
  fetchMessages(url: string): Promise<void>
  takeFile(id: number): File | undefined
  notify(id: number, title: string, options: NotificationOptions): void
}
