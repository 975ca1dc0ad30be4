import { spawn } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import ssh from 'ssh2'
import { onTestFinished } from 'vitest'
import { SFTP_SERVER } from './conditions.ts'

/**
 * Another machine, as far as its users can tell: they get at its files, but may run no commands, as with many rented
 * servers. The password is "secret".
 * @param method the one way in which the machine takes it
 */
export async function startSshServer(port = 0, method: 'password' | 'keyboard-interactive' = 'password') {
  // Of the keys that the library makes itself, it cannot read one in 300.
  const key = generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey.export({ type: 'sec1', format: 'pem' })
  const clients: ssh.Connection[] = []
  /** How many bytes the users have sent. */
  const traffic = { received: 0 }
  const server = new ssh.Server({ hostKeys: [key] }, (client) => {
    clients.push(client)
    client.on('error', () => {})
    client.on('authentication', (context) => {
      const judge = (password: string) => (password === 'secret' ? context.accept() : context.reject([method]))
      if (context.method === 'password' && method === context.method) judge(context.password)
      else if (context.method === 'keyboard-interactive' && method === context.method) {
        context.prompt({ prompt: 'Password: ', echo: false }, ([answer]) => judge(answer!))
      } else context.reject([method])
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
