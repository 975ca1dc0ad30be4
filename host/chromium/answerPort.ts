import { once } from 'node:events'
import { createServer, type AddressInfo, type Server } from 'node:net'

/**
 * Host of the answers that the browser may cache, at the same URLs in every run. Names that end in ".localhost" bypass the
 * system's proxy.
 */
export const LASTING_HOST = 'lasting.localhost'

/** Domain of the hosts for answers that can be fetched only once. */
export const OFFER_DOMAIN = 'offers.localhost'

/**
 * Opens the port from which the browser gets long answers. The browser needs the number at its start; the `AnswerServer` takes
 * over the port later.
 */
export async function openAnswerPort(): Promise<Server> {
  const port = createServer().listen(0, '127.0.0.1')
  await once(port, 'listening')
  // An open port must not keep the process running.
  port.unref()
  return port
}

export const getPortNumber = (port: Server) => (port.address() as AddressInfo).port
