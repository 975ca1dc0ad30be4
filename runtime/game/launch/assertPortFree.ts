import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { SERVER_PORT } from '#shared/servers/serverPort'
import { isSystemError } from '../../files/presence.ts'

/** A server that does not get its port only writes so into its log, and ends as if it had been asked to. */
export async function assertPortFree(serverFolder: string): Promise<void> {
  const text = await readFile(join(serverFolder, 'server.properties'), 'utf8').catch(() => '')
  const port = Number(/^\s*server-port\s*=\s*(\d+)/m.exec(text)?.[1] ?? SERVER_PORT)
  // Two servers can share a port, each with an address of its own.
  const address = /^[^\S\n]*server-ip[^\S\n]*=[^\S\n]*(\S+)/m.exec(text)?.[1]
  const server = createServer()
  try {
    await once(server.listen(port, address), 'listening')
  } catch (cause) {
    if (isSystemError(cause, 'EADDRINUSE')) throw new AnyError('PortTakenError', `Another program uses port ${port}`, { cause })
  } finally {
    server.close()
  }
}
