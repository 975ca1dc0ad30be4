/*
 * Checks that an upload can be stopped at two awkward moments: while the other machine no longer
 * reads, and while the channel is still being opened.
 */
import { EventEmitter } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SFTPWrapper } from 'ssh2'
import { expect, test, vi } from 'vitest'
import { createPromiseSignal } from '#shared/util/promiseSignal'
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
      // From now on, the other machine does not read any data.
      ;(clients[0] as unknown as { _sock: NodeJS.ReadStream })._sock.pause()
      // With the server's socket paused, its answers stop and the upload cannot finish. `pause`
      // then relies on the timer in `abort`, which gives up after 3000 ms.
      return new Promise((resolve) => channel.fastPut(join(folder, 'world'), join(folder, 'copy'), () => resolve()))
    },
  )
  const upload = task.startAndWait()
  await expect.poll(() => clients[0] && (clients[0] as unknown as { _sock: NodeJS.ReadStream })._sock.isPaused()).toBe(true)
  await task.pause()
  expect(task.isPaused).toBe(true)
  // Attached before `cancel`, as a rejection without a handler could fail the test run.
  const cancelled = expect(upload).rejects.toThrow('Cancelled')
  await task.cancel()
  await cancelled
})

test('nothing is uploaded once it was cancelled while the connection opened', async () => {
  const opened = createPromiseSignal<SFTPWrapper>()
  const [upload, end] = [vi.fn(async () => {}), vi.fn()]
  const task = new UploadSSHTask(() => opened.promise, upload)
  task.start()
  const cancelled = task.cancel()
  opened.resolve(Object.assign(new EventEmitter(), { end }) as unknown as SFTPWrapper)
  await cancelled
  // When the channel arrives, `process` finds the stop flag and throws before `upload`. Its
  // `finally` block still ends the channel: no upload, one `end`.
  expect([upload.mock.calls.length, end.mock.calls.length]).toEqual([0, 1])
})
