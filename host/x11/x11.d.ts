/**
 * Describes the package `x11` to the type checker and has no effect at run time. `createClient`
 * hands over a `Display`, whose `client` sends the requests and emits the server's events.
 */
declare module 'x11' {
  export type Callback<T = void> = (error: Error | null, result: T) => void

  // One shape serves all events, so `name` decides which fields mean something: `X11Desktop` reads
  // `overrideRedirect`, `x` and `y` only for "CreateNotify".
  export interface Event {
    name: string
    /** Id of the window that the event is about. */
    wid: number
    x: number
    y: number
    width: number
    height: number
    overrideRedirect: boolean
    /** Id of the window's new parent, in "ReparentNotify". */
    parent: number
  }

  export interface Client {
    on(event: 'event', listener: (event: Event) => void): this
    on(event: 'error' | 'end', listener: (error?: Error) => void): this
    terminate(): void
    require(extension: 'xinerama', callback: Callback<{ QueryScreens(callback: Callback<Rectangle[]>): void }>): void
    InternAtom(onlyIfExists: boolean, name: string, callback: Callback<number>): void
    /**
     * With `del` 0 the property stays in place. `offset` and `length` count units of four bytes,
     * so a length of 10,000 reads up to 40,000 bytes.
     */
    GetProperty(del: 0, window: number, name: number, type: number, offset: number, length: number, callback: Callback<{ data: Buffer }>): void
    /**
     * Mode 0 replaces the old value. With format 32, each number in `data` takes 32 bits.
     */
    ChangeProperty(mode: 0, window: number, name: number, type: number, format: number, data: number[]): void
    ChangeWindowAttributes(window: number, values: { eventMask?: number; overrideRedirect?: boolean; backgroundPixmap?: number }, callback?: Callback): void
    ConfigureWindow(window: number, values: { x?: number; y?: number }): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(destination: number, propagate: boolean, eventMask: number, event: Record<string, unknown>): void
    SendClientMessage(destination: number, window: number, type: number, format: 32, data: number[], callback: Callback): void
  }

  export interface Rectangle {
    x: number
    y: number
    width: number
    height: number
  }

  export interface Display {
    client: Client
    screen: { root: number; pixel_width: number; pixel_height: number }[]
  }

  const x11: {
    eventMask: Record<'SubstructureNotify' | 'SubstructureRedirect' | 'StructureNotify' | 'PropertyChange', number>
    createClient(callback: Callback<Display>): Client
  }
  export default x11
}
