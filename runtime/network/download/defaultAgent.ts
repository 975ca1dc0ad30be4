import type { Dispatcher, RetryHandler } from 'undici'
import { Agent, redirect, retry } from '../undici.ts'

/** An HTTP agent of its own, for downloads that are given none. */
export function getDefaultAgent(options?: RetryHandler.RetryOptions, maxRedirections = 5): Dispatcher {
  return new Agent({ connections: 16 }).compose(retry(options), redirect({ maxRedirections }))
}
