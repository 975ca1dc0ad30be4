import { once } from 'node:events'
import { createServer, type AddressInfo, type Server } from 'node:net'

/**
 * The host under which the browser finds answers that it may keep, at addresses that are the same at every start. Names
 * that end so are reached past any proxy of the system.
 */
export const LASTING_HOST = 'lasting.localhost'

/** Below this name the browser finds answers that are there once. */
export const OFFER_DOMAIN = 'offers.localhost'

/**
 * Takes the port at which the browser will find long answers. The browser must know it when it starts; the server behind it
 * is loaded meanwhile.
 */
export async function openAnswerPort(): Promise<Server> {
  const port = createServer().listen(0, '127.0.0.1')
  await once(port, 'listening')
  // The port alone keeps no program running.
  port.unref()
  return port
}

export const getPortNumber = (port: Server) => (port.address() as AddressInfo).port
