/*
 * Imitates the launcher's main process and its windows within one process. A window's `invoke`
 * reaches the handlers registered on the app's controller, and `broadcast` sends to each window
 * opened through `openWindow`. Answers and pushed messages share one inbox per window, which keeps
 * them in order.
 */
import { EventEmitter } from 'node:events'
import { parse, stringify } from 'devalue'
import { vi } from 'vitest'
import type { Connection } from '#bridge/connection'
import type { LauncherApp } from '#runtime/core/LauncherApp'
import { LauncherAppKey } from '#runtime/core/registry/keys'
import { ObjectFactory } from '#runtime/core/registry/ObjectFactory'
import { MutexManager } from '#runtime/core/services/MutexManager'
import { WorkRegister } from '#runtime/core/tasks/WorkRegister'
import { getPlatform } from '#runtime/game/versions/platform'

/**
 * Devalue keeps dates, maps, sets and `undefined`, which JSON would lose, and throws for
 * functions, so a value that cannot be sent fails the test.
 */
const copy = <Value>(value: Value): Value => parse(stringify(value))
const later = () => new Promise((resolve) => setImmediate(resolve))

type Handler = (message: { sender: TestWindow }, ...args: unknown[]) => unknown
type Listener = (...args: unknown[]) => void

/** Stand-in for a window in tests, without a page. Messages are copied and delivered later, in order, like between real processes. */
export class TestWindow extends EventEmitter {
  readonly pushes: unknown[][] = []
  readonly connection: Connection
  /**
   * Holds one listener per channel: a second `on` for the same channel replaces the first.
   */
  private readonly channels = new Map<string, Listener>()
  private inbox: (() => void)[] = []
  private isClosed = false

  constructor(handlers: Map<string, Handler>) {
    super()
    this.connection = {
      on: (channel, listener) => void this.channels.set(channel, listener),
      platform: process.platform,
      getPathForFile: async () => '',
      invoke: async (channel, ...args) => {
        const message = copy(args)
        await later()
        // The handler is looked up after the wait, so it may be registered just after the call. A
        // missing or failing handler rejects the promise directly, without passing through the
        // inbox.
        const answer = await handlers.get(channel)!({ sender: this }, ...message)
        // The answer queues behind events that the handler sent to this window, so the page hears
        // of those first.
        return new Promise((resolve) => this.deliver(() => resolve(copy(answer))))
      },
    }
  }

  send(channel: string, ...args: unknown[]) {
    const message = copy(args)
    // Recorded at once, before delivery and even if no listener exists, so tests can check
    // `pushes` without waiting.
    this.pushes.push([channel, ...message])
    this.deliver(() => this.channels.get(channel)?.(...message))
  }

  isDestroyed() {
    return this.isClosed
  }

  close() {
    // Set before the event, so that listeners of `closed` already see `isDestroyed()` return true.
    this.isClosed = true
    this.emit('closed')
  }

  /** Delivers all messages to the window of one event loop turn together, like a page that was busy. */
  private deliver(message: () => void) {
    this.inbox.push(message)
    // The first message schedules the delivery and later ones join it: three messages in one turn
    // need a single `setImmediate`.
    if (this.inbox.length > 1) return
    setImmediate(() => {
      const messages = this.inbox
      // Emptied before the messages are received, so that a message sent by a receiver is the
      // first of a new batch and schedules its own delivery.
      this.inbox = []
      for (const receive of messages) receive()
    })
  }
}

/** Creates the parts of the launcher that services and channels use, for tests, which can open windows in it. */
export function createTestApp() {
  const handlers = new Map<string, Handler>([['follow-event', () => {}]])
  const windows: TestWindow[] = []
  const disposers: (() => unknown)[] = []
  const logger = { log: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const { name: os, version: osRelease, arch } = getPlatform()
  const app = Object.assign(new EventEmitter(), {
    platform: { os, osRelease, arch },
    registry: new ObjectFactory(),
    mutex: new MutexManager(),
    works: new WorkRegister(),
    getLogger: () => logger,
    // Disposers are just collected here. A test that needs the shutdown has to call them from the
    // returned list.
    registryDisposer: (disposer: () => unknown) => void disposers.push(disposer),
    controller: {
      handle: (channel: string, handler: Handler) => void handlers.set(channel, handler),
      broadcast: (channel: string, ...args: unknown[]) => windows.forEach((window) => window.send(channel, ...args)),
      // Relies on `this`, so it must be called as a method of the controller and not be passed on
      // alone.
      tellPages(service: string, event: string, args: unknown[]) {
        this.broadcast('service-event', { service, event, args })
      },
    },
  }) as unknown as LauncherApp
  app.registry.register(LauncherAppKey, app)

  return {
    app,
    logger,
    disposers,
    handlers,
    openWindow() {
      const window = new TestWindow(handlers)
      windows.push(window)
      return window
    },
  }
}
