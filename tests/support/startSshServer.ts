import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import ssh from 'ssh2'
import { onTestFinished } from 'vitest'
import { SFTP_SERVER } from './conditions.ts'

/**
 * Another machine, as far as its users can tell: they get at its files, but may run no commands, as with many rented
 * servers. The password is "secret".
 */
export async function startSshServer(port = 0) {
  const key = ssh.utils.generateKeyPairSync('ed25519')
  const clients: ssh.Connection[] = []
  /** How many bytes the users have sent. */
  const traffic = { received: 0 }
  const server = new ssh.Server({ hostKeys: [key.private] }, (client) => {
    clients.push(client)
    client.on('error', () => {})
    client.on('authentication', (context) => {
      if (context.method === 'password' && context.password === 'secret') context.accept()
      else context.reject(['password'])
    })
    client.on('session', (accept) => {
      accept().on('subsystem', (acceptChannel, _reject, { name }) => {
        if (name !== 'sftp') return
        const channel = acceptChannel()
        const files = spawn(SFTP_SERVER, [], { stdio: ['pipe', 'pipe', 'ignore'] })
        channel.on('data', (data: Buffer) => void (traffic.received += data.length))
        files.stdin.on('error', () => {})
        channel.pipe(files.stdin)
        files.stdout.pipe(channel)
      })
    })
  })
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  const close = () => {
    for (const client of clients) client.end()
    return new Promise<void>((resolve) => server.close(() => resolve()))
  }
  onTestFinished(() => void close())
  return { port: (server.address() as AddressInfo).port, traffic, clients, close }
}
