import { InternalError } from '#shared/exceptions/AnyError'
import { defineStateOperations } from '#shared/state/defineStateOperations'
import type { SharedState, StateClass } from '#shared/state/StateClass'
import { Emitter } from '#shared/util/Emitter'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import type { WindowConnection } from './WindowConnection.ts'

/**
 * Creates a state when a window first requests it.
 * @returns the state, a function that stops updating it when no window holds it any more, and one that updates it now
 */
export type StateFactory<State> = (
  container: Pick<ServiceStateContainer, 'doAsyncOperation' | 'defineAsyncOperation'>,
) => Promise<[state: State, dispose?: () => unknown, revalidate?: () => Promise<void>]>

const containers = new WeakMap<object, ServiceStateContainer>()

/** Holds one shared state, which is data of the main process for pages. Reports its mutations to listeners and to the windows that have a copy. */
export class ServiceStateContainer<State extends object = any> {
  /** Number of running operations. Windows show the state as busy while there are any. */
  semaphore = 0
  state?: SharedState<State>

  private readonly ready = createPromiseSignal<SharedState<State>>()
  private readonly listeners = new Emitter()
  /** How often each window has got the state and not released it yet. */
  private readonly windows = new Map<WindowConnection, number>()
  private stopWatching?: () => unknown
  private revalidator?: () => Promise<void>
  private revalidation?: Promise<void>

  constructor(
    readonly id: string,
    private readonly unregister: () => void,
    private readonly isStatic = false,
  ) {
    // Callers that await the state get its error. Without one, the error must not count as unhandled.
    this.promise.catch(() => {})
  }

  static unwrap(state: object): ServiceStateContainer | undefined {
    return containers.get(state)
  }

  get promise(): Promise<SharedState<State>> {
    return this.ready.promise
  }

  /** Creates the state. After an error, this container is removed, and the next request creates a new one. */
  async load(factory: StateFactory<State>) {
    try {
      const [state, dispose, revalidate] = await factory(this)
      this.stopWatching = dispose
      this.revalidator = revalidate
      this.share(state)
    } catch (error) {
      this.unregister()
      this.ready.reject(error)
    }
  }

  /** Turns a plain record into the shared state, whose mutations are reported. */
  share(state: State): SharedState<State> {
    const type = state.constructor as StateClass
    const mutations = Object.fromEntries(type.mutations.map((name) => [name, (payload: unknown) => this.mutate(name, payload)]))
    defineStateOperations(state, this.listeners, { mutations, revalidate: () => this.revalidate() })
    Object.assign(state, { id: this.id, __state__: type.stateName })
    containers.set(state, this)
    this.state = state as SharedState<State>
    this.ready.resolve(this.state)
    return this.state
  }

  /** Runs a mutation that a window has requested. */
  async commit(name: string, payload: unknown) {
    const state = await this.promise
    if (!(state.constructor as StateClass).mutations.includes(name)) {
      throw new InternalError('StateError', `Cannot find mutation named ${name} in service ${this.id}`)
    }
    this.mutate(name, payload)
  }

  private mutate(name: string, payload: unknown) {
    const { prototype } = this.state!.constructor
    prototype[name].call(this.state, payload)
    // Push to the windows first: a listener may run another mutation, and the windows need both in the right order.
    this.push('commit', this.id, name, payload)
    this.listeners.emit(name, payload)
    this.listeners.emit('*', name, payload)
  }

  /** Shows the state as busy until the operation is finished. */
  doAsyncOperation = async <Result>(operation: Promise<Result>): Promise<Result> => {
    this.semaphore++
    this.pushSemaphore()
    try {
      return await operation
    } finally {
      this.semaphore--
      if (this.semaphore === 0) this.pushSemaphore()
    }
  }

  /** Shows the state as busy while the function runs. */
  defineAsyncOperation = <Args extends unknown[], Result>(run: (...args: Args) => Promise<Result>) => {
    return (...args: Args): Promise<Result> => this.doAsyncOperation(run(...args))
  }

  /** Updates the state from its source, such as a folder. Simultaneous calls share one update. */
  revalidate(): Promise<void> {
    this.revalidation ??= (async () => this.revalidator?.())().finally(() => (this.revalidation = undefined))
    return this.revalidation
  }

  track(window: WindowConnection) {
    this.windows.set(window, (this.windows.get(window) ?? 0) + 1)
    // A window can only show the state as busy once it has got the state, in the answer that is sent first.
    if (this.semaphore) setTimeout(() => this.pushSemaphore())
  }

  /**
   * Reverts one call of `track`, or all of them if the window is gone.
   * @returns whether the state has ended because no window holds it any more
   */
  untrack(window: WindowConnection, isGone = false): boolean {
    const count = this.windows.get(window)
    if (count === undefined) return false
    if (count > 1 && !isGone) this.windows.set(window, count - 1)
    else this.windows.delete(window)
    if (this.windows.size > 0 || this.isStatic) return false
    this.destroy()
    return true
  }

  isTracked(window: WindowConnection): boolean {
    return this.windows.has(window)
  }

  /** Removes all listeners and windows. The state keeps its data, but its mutations are no longer reported. */
  destroy() {
    this.listeners.removeAllListeners()
    this.windows.clear()
    this.unregister()
    void this.stop()
  }

  /** Ends the state and tells the windows that hold it. */
  end() {
    this.push('unref', this.id)
    this.destroy()
  }

  /** Stops updating the state from its source. Resolves when the last update has ended. */
  async stop() {
    // A state can only be stopped once it has been created.
    if (!this.state) await this.promise.catch(() => {})
    const { stopWatching } = this
    this.stopWatching = undefined
    await stopWatching?.()
  }

  private pushSemaphore() {
    this.push('state-validating', { id: this.id, semaphore: this.semaphore })
  }

  private push(channel: string, ...args: unknown[]) {
    for (const window of this.windows.keys()) {
      if (!window.isDestroyed()) window.send(channel, ...args)
    }
  }
}
