type Listener = (...args: any[]) => void

/** The way to the main process. What crosses is copied; answers and pushes arrive in the order sent. */
export interface Connection {
  /** The system on which the main process runs, as Node names it. */
  readonly platform: string
  invoke(channel: string, ...args: unknown[]): Promise<any>
  on(channel: string, listener: Listener): void
  /** Where a file that the user dropped or chose lies on the disk. */
  getPathForFile(file: object): Promise<string>
}

type InjectedHost = Omit<Connection, 'invoke'> & { invoke(channel: string, args: unknown[]): Promise<unknown> }

/** Takes the connection that the host left in the window. It can be taken once: the page only gets what the bridge offers. */
export function connect(): Connection {
  const globals = window as { __tarqHost?: InjectedHost }
  const host = globals.__tarqHost!
  delete globals.__tarqHost
  return { ...host, invoke: (channel, ...args) => host.invoke(channel, args) }
}
