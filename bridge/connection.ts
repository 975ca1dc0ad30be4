type Listener = (...args: any[]) => void

/** The way to the main process. What crosses is copied; answers and pushes arrive in the order sent. */
export interface Connection {
  invoke(channel: string, ...args: unknown[]): Promise<any>
  on(channel: string, listener: Listener): void
}

interface InjectedHost {
  invoke(channel: string, args: unknown[]): Promise<unknown>
  on(channel: string, listener: Listener): void
}

/** Takes the connection that the host left in the window. It can be taken once: the page only gets what the bridge offers. */
export function connect(): Connection {
  const globals = window as { __tarqHost?: InjectedHost }
  const host = globals.__tarqHost!
  delete globals.__tarqHost
  return {
    invoke: (channel, ...args) => host.invoke(channel, args),
    on: (channel, listener) => host.on(channel, listener),
  }
}
