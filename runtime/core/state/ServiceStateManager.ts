import { AnyError } from '#shared/exceptions/AnyError'
import type { SharedState } from '#shared/state/StateClass'
import type { LauncherApp } from '../LauncherApp.ts'
import { ServiceStateContainer, type StateFactory } from './ServiceStateContainer.ts'
import type { WindowConnection } from './WindowConnection.ts'

/** Whether a value is a state that windows can mirror. */
export function isStateObject(value: unknown): value is SharedState<object> {
  return typeof value === 'object' && value !== null && '__state__' in value
}

/** All shared states by id, and what windows ask of them. */
export class ServiceStateManager {
  private readonly containers = new Map<string, ServiceStateContainer>()
  /** How many pages each window has begun since it first asked for something. */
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
      // A push, because the window must know exactly which commits come before it and which after.
      if (!container.isTracked(sender)) sender.send('unref', id)
    })
    controller.handle('revalidate', (_message, id: string) => this.revalidate(id))
    app.registryDisposer(() => {
      for (const container of [...this.containers.values()]) container.destroy()
    })
  }

  /** Shares a state for as long as the program runs. */
  registerStatic<State extends object>(state: State, key: string): SharedState<State> {
    return this.createContainer<State>(key, true).share(state)
  }

  /** Gives the state of this id, up to date, or has the factory make it. It ends when no window holds it any more. */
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
    // Its last window may have let go of it meanwhile.
    return this.containers.get(id) === existing ? state : this.registerOrGet(id, factory)
  }

  /** The state of this id, unless there is none or it is still being made. */
  get<State extends object>(id: string): SharedState<State> | undefined {
    return this.containers.get(id)?.state
  }

  /** Looks again at what a state stands for. */
  async revalidate(id: string): Promise<void> {
    try {
      await this.containers.get(id)?.revalidate()
    } catch (cause) {
      if (!this.app.disposed) this.logger.error(new AnyError('RevalidateError', `Fail to revalidate ${id}`, { cause }, { id }))
    }
  }

  /**
   * Does something to a folder while no state follows it. All its states end with that: whatever is there afterwards gets
   * states of its own, and pages that still hold one ask anew.
   */
  async runUnwatched(folder: string, work: () => Promise<void>): Promise<void> {
    const getStates = () => [...this.containers.values()].filter(({ id }) => id.endsWith(`://${folder}`))
    await Promise.allSettled(getStates().map((container) => container.stop()))
    try {
      await work()
    } finally {
      for (const container of getStates()) container.end()
    }
  }

  /** Tells later whether the page is still there that the window shows now: it may be loaded anew during a call. */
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
   * Gives a window its first copy of a state. Every later mutation follows as a push.
   * @param isPageThere from `followPage`, asked when the page asked for the state
   */
  serializeAndTrack(window: WindowConnection, state: object, isPageThere: () => boolean): object {
    const container = ServiceStateContainer.unwrap(state)
    if (!container || this.containers.get(container.id) !== container) throw new TypeError('Unregistered state!')
    container.track(window)
    // Nobody would let go of it. This also ends a state that was made for that page alone.
    if (!isPageThere()) container.untrack(window)
    // Copied now, not when the answer is sent: what happens in between reaches the window as a push.
    return structuredClone({ ...state })
  }

  private forgetWindow(window: WindowConnection) {
    for (const container of [...this.containers.values()]) container.untrack(window, true)
  }

  private createContainer<State extends object>(id: string, isStatic = false): ServiceStateContainer<State> {
    const unregister = () => {
      // Another may have taken its place.
      if (this.containers.get(id) === container) this.containers.delete(id)
    }
    const container = new ServiceStateContainer<State>(id, unregister, isStatic)
    this.containers.set(id, container)
    return container
  }
}
