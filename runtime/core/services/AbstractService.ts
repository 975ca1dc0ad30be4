import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../LauncherApp.ts'
import type { Logger } from '../logs/Logger.ts'
import { getServiceKey } from './ExposeServiceKey.ts'

/** Pages can call the methods of a service. Its events reach listeners in the main process and in pages. */
export abstract class AbstractService extends EventEmitter {
  protected readonly logger: Logger
  readonly log: Logger['log']
  readonly warn: Logger['warn']
  readonly error: Logger['error']
  private initializeSignal?: PromiseSignal<void>

  constructor(
    readonly app: LauncherApp,
    private readonly initializer?: () => Promise<void>,
  ) {
    super()
    this.logger = app.getLogger(new.target.name)
    this.log = this.logger.log
    this.warn = this.logger.warn
    this.error = this.logger.error
  }

  get mutex() {
    return this.app.mutex
  }

  /** Resolves a path in the launcher's own data folder. */
  protected getAppDataPath = (...parts: string[]) => join(this.app.appDataPath, ...parts)

  /** Resolves a path in the folder of the game's official launcher. */
  protected getMinecraftPath = (...parts: string[]) => join(this.app.minecraftDataPath, ...parts)

  protected get minecraftPath() {
    return this.app.minecraftDataPath
  }

  /** Initializes the service once, also for simultaneous calls. After an error, the next call tries again. */
  initialize(): Promise<void> {
    if (!this.initializeSignal) {
      this.initializeSignal = createPromiseSignal()
      this.initializeSignal.accept(this.#runInitializer())
      this.initializeSignal.promise.catch(() => (this.initializeSignal = undefined))
    }
    return this.initializeSignal.promise
  }

  async #runInitializer() {
    if (!this.initializer) return
    const startedAt = Date.now()
    try {
      await this.initializer()
    } catch (cause) {
      this.error(new AnyError('ServiceInitializeError', 'Fail to initialize', { cause }))
      throw cause
    } finally {
      this.log(`Initialized in ${Date.now() - startedAt}ms.`)
    }
  }

  override emit(event: string, ...args: unknown[]): boolean {
    this.app.controller.tellPages(getServiceKey(this.constructor), event, args)
    // Without a listener, Node would throw for the event "error". For services it is an ordinary event, which pages may have heard.
    return this.listenerCount(event) > 0 && super.emit(event, ...args)
  }
}
