type Listener = (...args: any[]) => void

/** Connection to the main process. All values are copied. Answers and pushes arrive in the order sent. */
export interface Connection {
  /** The operating system, as in `process.platform`. */
  readonly platform: string
  invoke(channel: string, ...args: unknown[]): Promise<any>
  on(channel: string, listener: Listener): void
  /** Resolves with the path of a file that the user has dropped or chosen. */
  getPathForFile(file: object): Promise<string>
}

type InjectedHost = Omit<Connection, 'invoke'> & { invoke(channel: string, args: unknown[]): Promise<unknown> }

/** Takes the connection that the host has put into the window, and removes it there: the page may only use what the bridge offers. */
export function connect(): Connection {
  const globals = window as { __tarqHost?: InjectedHost }
  const host = globals.__tarqHost!
  delete globals.__tarqHost
  return { ...host, invoke: (channel, ...args) => host.invoke(channel, args) }
}
