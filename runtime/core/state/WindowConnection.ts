/** What the main process holds of one window's page: it can push to it and learns when it is gone. */
export interface WindowConnection {
  /** Pushes a message to the page's bridge. Messages arrive in the order sent. */
  send(channel: string, ...args: unknown[]): void
  isDestroyed(): boolean
  /** `closed`: the window is gone. `page-started`: the window shows a new page, and what the old one held is gone. */
  on(event: 'closed' | 'page-started', listener: () => void): unknown
}
