/*
 * Builds a small tree and checks that both walks, the asynchronous and the blocking one, give the
 * same entries in the same order.
 */
import { mkdir, symlink, writeFile } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { expect, test } from 'vitest'
import { canLinkFolders } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { walkFolder, walkFolderSync } from './walkFolder.js'

test('a walk through a folder names each link and goes through none', async () => {
  const root = createTestFolder()
  await mkdir(join(root, 'a/b'), { recursive: true })
  await writeFile(join(root, 'a/b/file'), '')
  // The link leads back to the root, so a walk that followed it would go round in circles. Windows
  // creates junctions without special rights.
  if (canLinkFolders) await symlink(root, join(root, 'a/b/link'), 'junction')
  const found: string[] = []
  for await (const entry of walkFolder(root)) found.push(relative(root, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
  expect(found).toEqual(['a', 'a/b', 'a/b/file', ...(canLinkFolders ? ['a/b/link'] : [])])
  expect([...walkFolderSync(root)].map(({ name }) => name)).toEqual(found.map((path) => path.split('/').at(-1)))
})
