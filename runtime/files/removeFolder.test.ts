/*
 * Runs `removeFolder` on real folders, while single system calls are made to fail. The mocks of
 * `unlink` and `rmdir` pass through to the real functions unless a test gives them a failure, so
 * the rest of each deletion really happens. Both tests judge the result by what is left on the
 * disk.
 */
import { chmod, mkdir, readdir, rmdir, symlink, unlink, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { expect, test, vi } from 'vitest'
import { canLinkFolders } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { removeFolder } from './removeFolder.ts'

vi.mock(import('node:fs/promises'), async (load) => {
  const real = await load()
  return { ...real, unlink: vi.fn(real.unlink), rmdir: vi.fn(real.rmdir) }
})

const fail = (code: string) => Promise.reject(Object.assign(new Error(code), { code }))

async function makeTree(path: string) {
  await mkdir(join(path, 'inner/empty'), { recursive: true })
  for (const name of ['one', 'two', 'inner/three']) await writeFile(join(path, name), '')
  // Windows marks folders that have their own icon as read-only.
  await chmod(join(path, 'inner/empty'), 0o555)
}

test('whatever has a path is deleted, also when the system needs a moment', async () => {
  const root = createTestFolder()
  const folder = join(root, 'folder')
  await makeTree(folder)
  await writeFile(join(root, 'file'), '')
  // The deepest folder is refused in the first attempt and again in the second, so the third and
  // last attempt has to succeed.
  vi.mocked(rmdir)
    .mockImplementationOnce(() => fail('EBUSY'))
    .mockImplementationOnce(() => fail('ENOTEMPTY'))
  for (const name of ['folder', 'file', 'missing']) await removeFolder(join(root, name))
  expect(await readdir(root)).toEqual([])

  await makeTree(folder)
  // EIO is not among the errors that may pass, so this single failure already rejects.
  vi.mocked(unlink).mockImplementationOnce(() => fail('EIO'))
  await expect(removeFolder(folder)).rejects.toThrow('EIO')
})

test.runIf(canLinkFolders)('what is behind a link stays, also when the link cannot be deleted', async () => {
  const [root, others] = [createTestFolder(), createTestFolder()]
  await makeTree(others)
  const before = await readdir(others)
  const link = join(root, 'games/link')
  await mkdir(join(root, 'games'))
  const remake = () => symlink(others, link, 'junction')

  await remake()
  // Fails at every call, because on Windows EPERM is tried again and a single failure would be
  // overcome.
  vi.mocked(unlink).mockImplementation(() => fail('EPERM'))
  // The link is reached in two ways: as the given path, and as an entry found in its folder.
  for (const path of [link, join(root, 'games')]) await expect(removeFolder(path)).rejects.toThrow('EPERM')
  // The deletions below need the real `unlink` again.
  vi.mocked(unlink).mockReset()
  await removeFolder(link + sep)
  await remake()
  await removeFolder(join(root, 'games'))
  expect([await readdir(root), await readdir(others)]).toEqual([[], before])
})
