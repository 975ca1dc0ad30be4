import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../LauncherApp.ts'
import type { Logger } from '../logs/Logger.ts'
import { getServiceKey } from './ExposeServiceKey.ts'

/** The base of everything that pages can call. Its events reach the pages that listen to them, as well as the main process. */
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

  /** A path below the launcher's own data folder. */
  protected getAppDataPath = (...parts: string[]) => join(this.app.appDataPath, ...parts)

  /** A path below the folder that the game's own launcher uses. */
  protected getMinecraftPath = (...parts: string[]) => join(this.app.minecraftDataPath, ...parts)

  protected get minecraftPath() {
    return this.app.minecraftDataPath
  }

  /** Runs the initializer once; calls made meanwhile share its outcome. After a failure, the next one begins anew. */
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
    // Node throws an "error" that nobody hears; here it is an event like others, which windows may have heard.
    return this.listenerCount(event) > 0 && super.emit(event, ...args)
  }
}
