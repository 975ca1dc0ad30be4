import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { writeFiles } from '#tests/support/createInstanceApp'
import { createTestFolder } from '#tests/support/folders'
import { moveFile } from '../../files/moveFile.ts'
import { InstallWorkspace } from './InstallWorkspace.ts'

vi.mock(import('../../files/moveFile.ts'), async (load) => {
  const original = await load()
  return { moveFile: vi.fn(original.moveFile) }
})
const { moveFile: move } = await vi.importActual<typeof import('../../files/moveFile.ts')>('../../files/moveFile.ts')

const updates = Object.entries({ add: 'add', replace: 'add', 'config/mine': 'backup-add', keep: 'keep', old: 'remove', 'config/own': 'backup-remove' }).map(
  ([path, operation]) => ({ file: { path, hashes: {} }, operation }) as InstanceFileUpdate,
)
const before = { replace: 'old', 'config/mine': 'old', keep: 'old', old: 'old', 'config/own': 'old', other: 'old' }
const after = { add: 'new', replace: 'new', 'config/mine': 'new', keep: 'old', other: 'old' }
const kept = { 'config/mine': 'old', 'config/own': 'old' }

function prepare() {
  const root = createTestFolder()
  const workspace = new InstallWorkspace(join(root, 'pack'), join(root, 'work'), join(root, 'backup'))
  writeFiles(join(root, 'pack'), before)
  writeFiles(workspace.getStagedPath(''), { add: 'new', replace: 'new', 'config/mine': 'new' })
  const read = (folder: string) =>
    Object.fromEntries(
      [...new Set([...Object.keys(before), ...Object.keys(after)])]
        .filter((path) => existsSync(join(root, folder, path)))
        .map((path) => [path, readFileSync(join(root, folder, path), 'utf8')]),
    )
  return { workspace, read, apply: () => workspace.apply(updates, Date.now() + 1000) }
}

/** Makes the moves of files fail after the first `count`: only the next one, or all that follow. */
function failAfter(count: number, isForEver: boolean) {
  let moved = 0
  vi.mocked(moveFile).mockImplementation(async (from, to) => {
    moved++
    if (moved === count + 1 || (isForEver && moved > count)) throw new Error('The disk is full')
    await move(from, to)
  })
}

// The updates consist of seven moves. Each of them fails once.
test.each([0, 1, 2, 3, 4, 5, 6])('when only %i files can be moved, all is as before, and the next attempt succeeds', async (count) => {
  const { workspace, read, apply } = prepare()
  failAfter(count, false)
  await expect(apply()).rejects.toThrow('The disk is full')
  expect([read('pack'), read('backup'), await workspace.finish()]).toEqual([before, {}, false])
  await apply()
  expect([read('pack'), read('backup')]).toEqual([after, kept])
})

test.each([1, 2, 3, 4, 5, 6, 7])('a program that ends after %i moves makes the others at its next start', async (count) => {
  const { workspace, read, apply } = prepare()
  // The launcher is killed here, so it cannot undo its moves.
  failAfter(count, true)
  await apply().catch(() => {})
  vi.mocked(moveFile).mockImplementation(move)
  const left = Object.keys(read('pack')).filter((path) => ['replace', 'old'].includes(path) && read('pack')[path] === 'old')
  for (const path of left) writeFiles(workspace.getTarget(''), { [path]: 'changed since' })
  expect(await workspace.finish()).toBe(true)
  const changed = Object.fromEntries(left.map((path) => [path, 'changed since']))
  expect([read('pack'), read('backup')]).toEqual([after, { ...kept, ...changed }])
  await workspace.delete()
  expect(existsSync(workspace.path)).toBe(false)
})

test('what was written while the installation ran is kept', async () => {
  vi.mocked(moveFile).mockImplementation(move)
  const { workspace, read } = prepare()
  await workspace.apply(updates, 0)
  expect([read('pack'), read('backup')]).toEqual([after, { ...kept, replace: 'old', old: 'old' }])
})

test('a file that has appeared after a crash in the place of a new one is kept', async () => {
  const { workspace, read, apply } = prepare()
  failAfter(1, true)
  await apply().catch(() => {})
  vi.mocked(moveFile).mockImplementation(move)
  writeFiles(workspace.getTarget(''), { add: 'appeared' })
  await workspace.finish()
  const backup = join(workspace.path, '../backup')
  const copies = readdirSync(backup).filter((name) => name.startsWith('add'))
  expect([read('pack'), copies.map((name) => readFileSync(join(backup, name), 'utf8'))]).toEqual([after, ['appeared']])
})
