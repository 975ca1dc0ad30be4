import { AnyError } from '#shared/exceptions/AnyError'
import type { SharedState } from '#shared/state/StateClass'
import type { LauncherApp } from '../LauncherApp.ts'
import { ServiceStateContainer, type StateFactory } from './ServiceStateContainer.ts'
import type { WindowConnection } from './WindowConnection.ts'

export function isStateObject(value: unknown): value is SharedState<object> {
  return typeof value === 'object' && value !== null && '__state__' in value
}

/** All shared states by id, and the requests of windows about them. */
export class ServiceStateManager {
  private readonly containers = new Map<string, ServiceStateContainer>()
  /** Number of pages that each window has loaded since its first request. A changed number tells that the window shows another page. */
  private readonly pages = new WeakMap<WindowConnection, number>()
  private readonly logger

  constructor(private readonly app: LauncherApp) {
    this.logger = app.getLogger('ServiceStateManager')
    const { controller } = app
    controller.handle('commit', async (_message, id: string, name: string, payload: unknown) => {
      const container = this.containers.get(id)
      if (!container) return 'NOT_STATE_SERVICE'
      await container.commit(name, payload).catch(this.logger.error)
    })
    controller.handle('unref', ({ sender }, id: string) => {
      const container = this.containers.get(id)
      if (!container) return 'NOT_STATE_SERVICE'
      container.untrack(sender)
      // Confirms that the window gets no more mutations. Sent as a push, so that it arrives after all earlier mutations.
      if (!container.isTracked(sender)) sender.send('unref', id)
    })
    controller.handle('revalidate', (_message, id: string) => this.revalidate(id))
    app.registryDisposer(() => {
      for (const container of [...this.containers.values()]) container.destroy()
    })
  }

  /** Shares a state until the launcher ends. */
  registerStatic<State extends object>(state: State, key: string): SharedState<State> {
    return this.createContainer<State>(key, true).share(state)
  }

  /** Updates the state with this id, or creates it with the factory. It ends when no window holds it any more. */
  async registerOrGet<State extends object>(id: string, factory: StateFactory<State>): Promise<SharedState<State>> {
    const existing = this.containers.get(id)
    if (!existing) {
      const container = this.createContainer<State>(id)
      void container.load(factory)
      const state = await container.promise
      this.app.emit('service-state-init', id)
      return state
    }
    await this.revalidate(id)
    const state = await existing.promise
    // The last window may have released the state meanwhile.
    return this.containers.get(id) === existing ? state : this.registerOrGet(id, factory)
  }

  /** The state with this id; undefined if it does not exist or is still being created. */
  get<State extends object>(id: string): SharedState<State> | undefined {
    return this.containers.get(id)?.state
  }

  /** Updates a state from its source, such as a folder. */
  async revalidate(id: string): Promise<void> {
    try {
      await this.containers.get(id)?.revalidate()
    } catch (cause) {
      if (!this.app.disposed) this.logger.error(new AnyError('RevalidateError', `Fail to revalidate ${id}`, { cause }, { id }))
    }
  }

  /** Runs work on a folder, such as moving it, while no state watches the folder. Its states end afterwards, and pages request new ones. */
  async runUnwatched(folder: string, work: () => Promise<void>): Promise<void> {
    const getStates = () => [...this.containers.values()].filter(({ id }) => id.endsWith(`://${folder}`))
    await Promise.allSettled(getStates().map((container) => container.stop()))
    try {
      await work()
    } finally {
      for (const container of getStates()) container.end()
    }
  }

  /** Returns a function that tells whether the window still shows the same page: it may be reloaded during a call. */
  followPage(window: WindowConnection): () => boolean {
    if (!this.pages.has(window)) {
      this.pages.set(window, 0)
      window.on('closed', () => this.forgetWindow(window))
      window.on('page-started', () => {
        this.pages.set(window, this.pages.get(window)! + 1)
        this.forgetWindow(window)
      })
    }
    const page = this.pages.get(window)
    return () => !window.isDestroyed() && this.pages.get(window) === page
  }

  /**
   * Returns a copy of the state for a window. Later mutations are pushed to the window.
   * @param isPageThere result of `followPage` from the time of the page's request
   */
  serializeAndTrack(window: WindowConnection, state: object, isPageThere: () => boolean): object {
    const container = ServiceStateContainer.unwrap(state)
    if (!container || this.containers.get(container.id) !== container) throw new TypeError('Unregistered state!')
    container.track(window)
    // A page that is gone would never release the state.
    if (!isPageThere()) container.untrack(window)
    // Copied now, because mutations that happen before the answer is sent are pushed to the window separately.
    return structuredClone({ ...state })
  }

  private forgetWindow(window: WindowConnection) {
    for (const container of [...this.containers.values()]) container.untrack(window, true)
  }

  private createContainer<State extends object>(id: string, isStatic = false): ServiceStateContainer<State> {
    const unregister = () => {
      // A new state may already have the same id, and has to stay.
      if (this.containers.get(id) === container) this.containers.delete(id)
    }
    const container = new ServiceStateContainer<State>(id, unregister, isStatic)
    this.containers.set(id, container)
    return container
  }
}
