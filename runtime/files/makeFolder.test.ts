/*
 * Replaces `mkdir` with one that always fails, to check which error `makeFolder` passes on and
 * that its climb through the parents ends.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { makeFolder } from './makeFolder.ts'

vi.mock(import('node:fs/promises'), async (load) => ({ ...(await load()), mkdir: vi.fn() }))

test('a full disk is called full, not a missing folder', async () => {
  const root = createTestFolder()
  // The climb goes from `a/b/c` to `a/b` to `a`. Only ENOENT leads on to the parent, so ENOSPC
  // ends it there.
  vi.mocked(mkdir).mockImplementation(async (path) => {
    const code = path === join(root, 'a') ? 'ENOSPC' : 'ENOENT'
    throw Object.assign(new Error(), { code })
  })
  await expect(makeFolder(join(root, 'a/b/c'))).rejects.toMatchObject({ code: 'ENOSPC' })
})

test('a place where nobody can make a folder is given up', async () => {
  // Even the topmost folder, its own parent, fails here, which has to end the recursion.
  vi.mocked(mkdir).mockRejectedValue(Object.assign(new Error(), { code: 'ENOENT' }))
  await expect(makeFolder(join(createTestFolder(), 'a'))).rejects.toMatchObject({ code: 'ENOENT' })
})
