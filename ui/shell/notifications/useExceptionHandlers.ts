import { useEventListener } from '@vueuse/core'
import { onScopeDispose, type InjectionKey } from 'vue'
import { isCancelled, isExceptionOf, type ExceptionClass } from '#shared/exceptions/Exception'
import { injection } from '../models/injection.ts'

type ExceptionHandler<Payload> = (exception: Payload) => void
/** Handles an error, such as by notifying the user. Returns false to leave it to the next handler. */
type ErrorHandler = (error: any) => boolean

export interface ExceptionHandlers {
  /** Handlers of exceptions, by the name of the exception's class. */
  exceptionHandlers: Map<string, { kind: ExceptionClass<any>; handlers: ExceptionHandler<any>[] }>
  /** Handlers for all other errors. They are called in turn until one returns true. */
  errorHandlers: ErrorHandler[]
}

export const kExceptionHandlers: InjectionKey<ExceptionHandlers> = Symbol('ExceptionHandlers')

/** Passes unhandled rejections, mostly of service calls, to the handlers that explain them to the user. */
export function useExceptionHandlers(): ExceptionHandlers {
  const handlers: ExceptionHandlers = { exceptionHandlers: new Map(), errorHandlers: [] }
  useEventListener(window, 'unhandledrejection', (event) => {
    const { name, serviceName } = event.reason ?? {}
    console.log(`Handle exception ${name} from ${serviceName}`)
    if (handleRejection(handlers, event.reason)) event.preventDefault()
    else console.log('Cannot found handler for exception:', event)
  })
  return handlers
}

export function handleRejection({ exceptionHandlers, errorHandlers }: ExceptionHandlers, reason: any): boolean {
  if (isCancelled(reason)) return true
  const entry = exceptionHandlers.get(reason?.name)
  if (entry?.handlers.length && isExceptionOf(entry.kind, reason)) {
    console.log(`Found exception handler for exception ${reason.name}`)
    for (const handle of entry.handlers) handle(reason.exception)
    return true
  }
  return errorHandlers.some((handle) => handle(reason))
}

/** Handles unhandled exceptions of one class while the component exists. */
export function useExceptionHandler<Payload extends { type: string }>(kind: ExceptionClass<Payload>, handler: ExceptionHandler<Payload>) {
  const { exceptionHandlers } = injection(kExceptionHandlers)
  const entry = exceptionHandlers.get(kind.exceptionName) ?? { kind, handlers: [] }
  exceptionHandlers.set(kind.exceptionName, entry)
  addUntilUnmounted(entry.handlers, handler)
}

/** Handles unhandled errors without an exception handler, while the component exists. */
export function useErrorHandler(handler: ErrorHandler) {
  addUntilUnmounted(injection(kExceptionHandlers).errorHandlers, handler)
}

function addUntilUnmounted<Item>(items: Item[], item: Item) {
  items.push(item)
  onScopeDispose(() => items.splice(items.indexOf(item), 1))
}
