import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { SERVER_PORT } from '#shared/servers/serverPort'
import { isSystemError } from '../../files/presence.ts'

/** Throws if another program uses the server's port. The server itself would only log that, and exit with code 0. */
export async function assertPortFree(serverFolder: string): Promise<void> {
  const text = await readFile(join(serverFolder, 'server.properties'), 'utf8').catch(() => '')
  const port = Number(/^\s*server-port\s*=\s*(\d+)/m.exec(text)?.[1] ?? SERVER_PORT)
  // Two servers can use the same port on different addresses.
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
