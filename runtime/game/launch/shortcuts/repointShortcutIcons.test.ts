/*
 * Writes three desktop entries, moves the games' folder on paper and compares the full texts
 * afterwards.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { repointShortcutIcons } from './repointShortcutIcons.ts'

test('a shortcut keeps its picture when the games move, and all others stay as they are', async () => {
  const [desktop, old, now] = [createTestFolder(), resolve('/old games'), resolve('/new')]
  const entry = (icon: string) => `[Desktop Entry]\nName=One\nExec=launcher ${join(old, 'one')}\nIcon=${icon}\n`
  // One icon lies in the moved folder, one in "/old games2", which merely begins alike, and one is
  // a bare name. Just the first may change, and its Exec line must keep the old path.
  const icons = [join(old, 'one/icon.png'), `${old}2/icon.png`, 'browser']
  for (const [index, icon] of icons.entries()) await writeFile(join(desktop, `${index}.desktop`), entry(icon))
  await repointShortcutIcons(desktop, old, now)
  const texts = await Promise.all(icons.map((_, index) => readFile(join(desktop, `${index}.desktop`), 'utf8')))
  expect(texts).toEqual([join(now, 'one/icon.png'), ...icons.slice(1)].map(entry))
})
