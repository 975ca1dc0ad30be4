/*
 * Checks, on disks that ignore case, that `watchFiles` finds files whose names differ in case from
 * the watched paths, and reports them as those paths spell them.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ignoresCase } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { watchFiles } from './watchFiles.ts'

test.runIf(ignoresCase)('files are found, and told as they are asked for, however their names are written', async () => {
  const root = createTestFolder()
  mkdirSync(join(root, 'Saves/My World'), { recursive: true })
  for (const name of ['Saves/My World/Level.dat', 'Other.txt', 'Options.txt']) writeFileSync(join(root, name), '')
  const onChange = vi.fn()
  const watcher = watchFiles(root, ['options.txt', 'saves/*/level.dat'], onChange, console.error)
  onTestFinished(() => watcher.close())
  // `Other.txt` matches no pattern, so it must cause no call. Sorting removes the order of the
  // reports, which is not fixed.
  await expect
    .poll(() => onChange.mock.calls.sort())
    .toEqual([
      ['options.txt', true],
      ['saves/My World/level.dat', true],
    ])
})
