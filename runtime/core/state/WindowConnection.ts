/** The methods of a window with which shared states are copied to its page. */
export interface WindowConnection {
  /** Pushes a message to the page's bridge. Messages arrive in the order sent. */
  send(channel: string, ...args: unknown[]): void
  isDestroyed(): boolean
  /** `page-started`: the window loads a new page, and the copies of the previous page are lost. */
  on(event: 'closed' | 'page-started', listener: () => void): unknown
}
