/*
 * Signs in to a local SSH server with a wrong and a right password, and once more after the server
 * has stopped, to check how each failure is marked.
 */
import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { startSshServer } from '#tests/support/startSshServer'
import { SSHManager } from './SSHManager.ts'

test.each(['password', 'keyboard-interactive'] as const)('a machine that takes passwords by "%s" alone gets the right one', async (method) => {
  const { port, close } = await startSshServer(0, method)
  const manager = new SSHManager({ appDataPath: createTestFolder(), registryDisposer: () => {} } as never)
  const login = (password: string) => {
    const target = { host: '127.0.0.1', port, username: 'me', credentials: { password } }
    // A failed `open` has counted its user too, so `close` runs either way and the next login
    // starts a new connection.
    return manager.open(target).finally(() => manager.close(target))
  }
  await expect(login('wrong')).rejects.toMatchObject({ level: 'client-authentication' })
  await login('secret')
  await close()
  await expect(login('secret')).rejects.toMatchObject({ unreachable: 'ssh://127.0.0.1' })
})
