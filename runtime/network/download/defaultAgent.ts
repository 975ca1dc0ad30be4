import { Agent, interceptors, type Dispatcher, type RetryHandler } from 'undici'

/** An HTTP agent of its own, for downloads that are given none. */
export function getDefaultAgent(retry?: RetryHandler.RetryOptions, maxRedirections = 5): Dispatcher {
  return new Agent({ connections: 16 }).compose(interceptors.retry(retry), interceptors.redirect({ maxRedirections }))
}
