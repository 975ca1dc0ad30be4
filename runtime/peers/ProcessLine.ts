import { InternalError } from '#shared/exceptions/AnyError'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { getSerializedError } from '../core/errors/getSerializedError.ts'

/** One end of the channel between a process and its child: the child in the parent process, and `process` in the child. */
interface ProcessEnd {
  send?(message: unknown, callback: (error: Error | null) => void): boolean
  on(event: 'message', listener: (message: any) => void): unknown
}

type Message = { id: number; name: string; args: unknown[] } | { id: number; result: unknown } | { id: number; error: unknown }

/** Lets two processes call each other's functions. Arguments and results are copied, and calls arrive in order. */
export class ProcessLine<Remote extends object> {
  private readonly pending = new Map<number, PromiseSignal<any>>()
  private nextId = 0

  /** @param handlers functions that the other process may call. Its calls wait until the promise is settled */
  constructor(
    private readonly end: ProcessEnd,
    private readonly handlers: object | Promise<object>,
  ) {
    end.on('message', (message: Message) => {
      if ('name' in message) return void this.answer(message.id, message.name, message.args)
      const signal = this.pending.get(message.id)
      this.pending.delete(message.id)
      if ('error' in message) signal?.reject(message.error)
      else signal?.resolve(message.result)
    })
  }

  call<Name extends keyof Remote & string>(
    name: Name,
    ...args: Remote[Name] extends (...args: infer Args) => unknown ? Args : never
  ): Promise<Remote[Name] extends (...args: any[]) => infer Result ? Awaited<Result> : never> {
    const id = this.nextId++
    const signal = createPromiseSignal<any>()
    this.pending.set(id, signal)
    this.post({ id, name, args })
    return signal.promise
  }

  /** Rejects all pending calls to the other process, because it has ended. */
  close(reason: string) {
    for (const signal of this.pending.values()) signal.reject(new InternalError('ProcessEndedError', reason))
    this.pending.clear()
  }

  private async answer(id: number, name: string, args: unknown[]) {
    try {
      const handlers = (await this.handlers) as Record<string, (...args: unknown[]) => unknown>
      this.post({ id, result: await handlers[name]!(...args) })
    } catch (error) {
      this.post({ id, error: await getSerializedError(error) })
    }
  }

  private post(message: Message) {
    // If the other process has ended, `close` rejects the pending calls.
    this.end.send?.(message, () => {})
  }
}
