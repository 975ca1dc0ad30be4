import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hasSftpServer } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { startSshServer } from '#tests/support/startSshServer'
import { SSHManager } from './SSHManager.ts'
import { UploadSSHTask } from './UploadSSHTask.ts'

test.runIf(hasSftpServer)('an upload pauses although the line is dead', async () => {
  const folder = createTestFolder()
  const { port, clients } = await startSshServer()
  const manager = new SSHManager({ appDataPath: folder, registryDisposer: () => {} } as never)
  const target = { host: '127.0.0.1', port, username: 'me', credentials: { password: 'secret' } }
  await manager.open(target)
  writeFileSync(join(folder, 'world'), 'content')
  const task = new UploadSSHTask(
    () => manager.openSFTP(target),
    (channel) => {
      // The other machine reads nothing from now on.
      ;(clients[0] as unknown as { _sock: NodeJS.ReadStream })._sock.pause()
      return new Promise((resolve) => channel.fastPut(join(folder, 'world'), join(folder, 'copy'), () => resolve()))
    },
  )
  const upload = task.startAndWait()
  await expect.poll(() => clients[0] && (clients[0] as unknown as { _sock: NodeJS.ReadStream })._sock.isPaused()).toBe(true)
  await task.pause()
  expect(task.isPaused).toBe(true)
  const cancelled = expect(upload).rejects.toThrow('Cancelled')
  await task.cancel()
  await cancelled
})
