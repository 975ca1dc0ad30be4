import { InternalError } from '#shared/exceptions/AnyError'
import { defineStateOperations } from '#shared/state/defineStateOperations'
import type { SharedState, StateClass } from '#shared/state/StateClass'
import { Emitter } from '#shared/util/Emitter'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import type { WindowConnection } from './WindowConnection.ts'

/**
 * Makes a state when a window first asks for it.
 * @returns the state, what to stop once no window holds it any more, and how to look again at what it stands for
 */
export type StateFactory<State> = (
  container: Pick<ServiceStateContainer, 'doAsyncOperation' | 'defineAsyncOperation'>,
) => Promise<[state: State, dispose?: () => unknown, revalidate?: () => Promise<void>]>

const containers = new WeakMap<object, ServiceStateContainer>()

/** One shared state: tells its mutations to those who listen, and to the windows that mirror it. */
export class ServiceStateContainer<State extends object = any> {
  /** How many operations of this state are running; windows show that it is busy. */
  semaphore = 0
  state?: SharedState<State>

  private readonly ready = createPromiseSignal<SharedState<State>>()
  private readonly listeners = new Emitter()
  /** How often each window was given the state, and has not let go of it since. */
  private readonly windows = new Map<WindowConnection, number>()
  private stopWatching?: () => unknown
  private revalidator?: () => Promise<void>
  private revalidation?: Promise<void>

  constructor(
    readonly id: string,
    private readonly unregister: () => void,
    private readonly isStatic = false,
  ) {
    // Whoever needs the state waits for it and hears of a failure; nobody may be waiting yet.
    this.promise.catch(() => {})
  }

  static unwrap(state: object): ServiceStateContainer | undefined {
    return containers.get(state)
  }

  get promise(): Promise<SharedState<State>> {
    return this.ready.promise
  }

  /** Runs the factory. When that fails, this container is of no use any more: whoever asks next gets another. */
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

  /** Turns a plain record into the shared one. */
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

  /** Runs a mutation that a window asks for. */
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
    // Windows come first: a listener may run the next mutation, and they must see both in this order.
    this.push('commit', this.id, name, payload)
    this.listeners.emit(name, payload)
    this.listeners.emit('*', name, payload)
  }

  /** Shows the state as busy while the given work, which has already started, goes on. */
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

  /** Wraps a function so that each of its runs shows the state as busy. */
  defineAsyncOperation = <Args extends unknown[], Result>(run: (...args: Args) => Promise<Result>) => {
    return (...args: Args): Promise<Result> => this.doAsyncOperation(run(...args))
  }

  /** Looks again at what the state stands for; calls made meanwhile share the run. */
  revalidate(): Promise<void> {
    this.revalidation ??= (async () => this.revalidator?.())().finally(() => (this.revalidation = undefined))
    return this.revalidation
  }

  track(window: WindowConnection) {
    this.windows.set(window, (this.windows.get(window) ?? 0) + 1)
    // After the answer that brings the state.
    if (this.semaphore) setTimeout(() => this.pushSemaphore())
  }

  /**
   * Takes back one `track`, or all of them when the window is gone.
   * @returns whether that ended the state, because no window holds it any more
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

  /** Lets go of everybody. The record keeps its data, but nobody hears of it any more. */
  destroy() {
    this.listeners.removeAllListeners()
    this.windows.clear()
    this.unregister()
    void this.stop()
  }

  /** Ends for all windows what they may still hold. */
  end() {
    this.push('unref', this.id)
    this.destroy()
  }

  /** Completes once nothing follows any more what the state stands for. */
  async stop() {
    // One that is still being made can only be stopped afterwards.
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
