/*
 * Lets callers use a worker thread as if its methods were local asynchronous functions. Each
 * function posts a request with an id, and the reply with the same id settles the promise kept for
 * it. LazyThread holds the current thread and its open calls; whenever that thread ends, for
 * whatever reason, forget() rejects these calls and makes room for a new thread. Only dispose() is
 * final.
 */
import type { Worker, WorkerOptions } from 'node:worker_threads'
import { InternalError } from '#shared/exceptions/AnyError'
import { Exception } from '#shared/exceptions/Exception'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import type { Logger } from '../logs/Logger.ts'
import type { WorkerReply, WorkerRequest } from './protocol.ts'

type WorkerFactory = (options?: WorkerOptions) => Worker

interface WorkerSignatures<Methods> {
  methods: (keyof Methods & string)[]
  /** Names of the worker's methods that are async generators. */
  asyncGenerators?: (keyof Methods & string)[]
}

const IDLE_TIMEOUT = 60_000

/**
 * Creates functions that call the methods of a worker thread. It starts with the first call, and ends after a minute without calls.
 * Arguments and results are copied.
 * @returns the functions, and one that ends the thread for good
 */
export function createLazyWorker<Methods extends object>(
  factory: WorkerFactory,
  signatures: WorkerSignatures<Methods>,
  logger: Logger,
  options?: WorkerOptions,
): [methods: Methods, dispose: () => void] {
  const thread = new LazyThread(factory, logger, options)
  // The names have to be listed as values, since the type Methods does not exist at run time.
  const methods = signatures.methods.map((name) => [
    name,
    signatures.asyncGenerators?.includes(name) ? (...args: unknown[]) => thread.iterate(name, args) : (...args: unknown[]) => thread.call(name, args),
  ])
  return [Object.fromEntries(methods), () => thread.dispose()]
}

class LazyThread {
  /**
   * Undefined before the first call and after a thread has ended. Events of a former thread are
   * recognized by comparing with this field.
   */
  private worker?: Worker
  private readonly pending = new Map<number, PromiseSignal<any>>()
  /**
   * Counted apart from pending, because a loop that is busy with a value between two steps has no
   * open request.
   */
  private openIterations = 0
  /**
   * Goes on counting across threads, so an id is never given to two calls.
   */
  private nextId = 0
  private idleTimer?: NodeJS.Timeout
  private isDisposed = false

  constructor(
    private readonly factory: WorkerFactory,
    private readonly logger: Logger,
    private readonly options?: WorkerOptions,
  ) {}

  /**
   * Being async, it turns a throw from awake() into a rejection.
   */
  async call(type: string, args: unknown[]): Promise<unknown> {
    return this.send(this.awake(), { type, id: this.nextId++, args })
  }

  /**
   * All steps of a loop share one id: the first request carries the arguments, the later ones ask
   * for the next value. Nothing is sent before the caller asks for the first value.
   */
  async *iterate(type: string, args: unknown[]): AsyncGenerator<unknown, unknown> {
    // Kept for the whole loop, so that send() can notice when this thread has been replaced.
    const worker = this.awake()
    const id = this.nextId++
    let isDone = false
    this.openIterations++
    try {
      for (let step = await this.send(worker, { type, id, args }); ; step = await this.send(worker, { type, id, args: [] })) {
        isDone = step.done
        if (isDone) return step.value
        yield step.value
      }
    } finally {
      this.openIterations--
      // Reached without isDone when the caller leaves the loop early or a step fails. The worker
      // is then told to close its generator.
      if (!isDone) worker.postMessage({ type, id, args: [], close: true } satisfies WorkerRequest)
    }
  }

  dispose() {
    this.isDisposed = true
    this.stop()
  }

  private awake(): Worker {
    if (this.isDisposed) throw createDisposedError()
    return (this.worker ??= this.startWorker())
  }

  private startWorker(): Worker {
    this.logger.log(`Awake the worker ${this.factory}`)
    const worker = this.factory(this.options)
    worker.on('message', (reply: WorkerReply) => this.receive(reply))
    worker.on('error', (error) => this.forget(worker, error))
    // After an uncaught error, this event follows the error event. By then the thread is
    // forgotten, so callers keep the more telling error.
    worker.on('exit', (code) => this.forget(worker, new InternalError('WorkerExitError', `The worker thread ended with code ${code}`)))
    return worker
  }

  private async send(worker: Worker, request: WorkerRequest): Promise<any> {
    // After the thread's end, its generators cannot continue in a new thread.
    if (worker !== this.worker) throw new InternalError('WorkerExitError', 'The worker thread ended')
    // Posting comes first: if the arguments cannot be copied it throws, and no entry is left in
    // pending that would keep the thread awake for ever.
    worker.postMessage(request)
    clearTimeout(this.idleTimer)
    const signal = createPromiseSignal<any>()
    this.pending.set(request.id, signal)
    return signal.promise
  }

  private receive(reply: WorkerReply) {
    if (reply === 'idle') {
      clearTimeout(this.idleTimer)
      // The timer starts anew with each idle message, and unref keeps it from holding up the end
      // of the program.
      this.idleTimer = setTimeout(() => this.stopIfUnused(), IDLE_TIMEOUT).unref()
      return
    }
    const signal = this.pending.get(reply.id)
    this.pending.delete(reply.id)
    // Checks for the key and not its value, so a thrown undefined still rejects.
    if ('error' in reply) signal?.reject(reply.error)
    else signal?.resolve(reply.result)
  }

  private stopIfUnused() {
    // If something is still open, no new timer is set here; the next idle message does that.
    if (this.pending.size > 0 || this.openIterations > 0) return
    this.logger.log(`Dispose the worker ${this.factory}`)
    this.stop()
  }

  private stop() {
    const { worker } = this
    if (!worker) return
    // Forgetting comes before terminating, so that open calls fail as disposed and the exit event
    // that follows is ignored.
    this.forget(worker, createDisposedError())
    void worker.terminate()
  }

  /** Rejects all open calls of a thread that has ended. The next call starts a new thread. */
  private forget(worker: Worker, error: unknown) {
    if (worker !== this.worker) return
    this.worker = undefined
    clearTimeout(this.idleTimer)
    for (const signal of this.pending.values()) signal.reject(error)
    this.pending.clear()
  }
}

const createDisposedError = () => new Exception({ type: 'workerDisposedError' }, 'The worker is disposed')
