/*
 * Runs the functions for comparing, linking, sharing and copying files on a real disk, and then
 * checks both what the files hold and which names lie in their folder. Each call of `makeFiles`
 * creates a numbered folder under one common root, so tests cannot meet each other's files.
 * Several tests list that folder at the end: a leftover temporary file would show up there beside
 * `file-0` and `file-1`. Tests that need links or a second disk run only where the conditions
 * allow it.
 */
import { constants } from 'node:fs'
import { chmod, mkdir, readdir, readFile, readlink, stat, symlink, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { canLink, canLinkFolders, hasOtherDisk } from '#tests/support/conditions'
import { createFolderOnOtherDisk, createTestFolder } from '#tests/support/folders'
import { copyPassively } from './copyPassively.ts'
import { isSameFile } from './isSameFile.ts'
import { rename } from './rename.js'
import { hardLinkFiles, isHardLinked, linkDirectory, linkOrCopyFile, linkWithTimeoutOrCopy, replaceBy, restoreHardLink, unHardLinkFiles } from './links.ts'

const root = createTestFolder()
let count = 0

/** Creates a file for each content. For `undefined`, it only returns a path. */
async function makeFiles(...contents: (string | Buffer | undefined)[]): Promise<string[]> {
  // The number is taken before anything is awaited, so that no two calls get the same folder.
  // `mkdir` would reject for one that exists.
  const folder = join(root, String(count++))
  await mkdir(folder)
  return Promise.all(
    contents.map(async (content, index) => {
      const path = join(folder, `file-${index}`)
      if (content !== undefined) await writeFile(path, content)
      return path
    }),
  )
}
const read = (path: string) => readFile(path, 'utf8')

test('files are compared by what they hold, to the last byte', async () => {
  // Longer than two of the chunks of 128 KiB that `isSameFile` reads. The byte changed below is
  // thus in the third read, which gets only the remaining 44 KiB and ends the loop.
  const long = Buffer.alloc(300 * 1024, 'a')
  const changed = Buffer.from(long)
  changed[changed.length - 1] = 0
  const [a, same, other, short, missing] = await makeFiles(long, long, changed, 'a', undefined)
  expect(await isSameFile(a, same)).toBe(true)
  // `other` has the same size, so only its content tells it apart. `short` already differs in
  // size, and `missing` has no stats.
  for (const path of [other, short, missing]) expect(await isSameFile(a, path)).toBe(false)
})

test('a link takes no place that holds something else', async () => {
  const [from, to, same, other] = await makeFiles('content', undefined, 'content', 'other')
  expect(await linkOrCopyFile(from, to)).toBe(to)
  expect(await isHardLinked(from, to)).toBe(true)
  // Linking fails here because the path is taken, but equal content counts as success. The two
  // remain separate files.
  expect(await linkOrCopyFile(from, same)).toBe(same)
  await expect(linkOrCopyFile(from, other)).rejects.toMatchObject({ code: 'EEXIST' })
  expect(await read(other)).toBe('other')
})

test('a file that takes its own place leaves nothing beside it', async () => {
  const [from, to] = await makeFiles('content', 'old')
  // The second time, both paths already lead to one file. Renaming one link onto another then
  // moves nothing and reports no error, so `replaceBy` itself has to delete the new name.
  for (let time = 0; time < 2; time++) await replaceBy(to, (beside) => linkOrCopyFile(from, beside))
  expect([await isHardLinked(from, to), await readdir(dirname(to))]).toEqual([true, ['file-0', 'file-1']])
})

test.runIf(hasOtherDisk)('files are copied where disks differ', async () => {
  const [from] = await makeFiles('content')
  const far = createFolderOnOtherDisk()
  await linkOrCopyFile(from, join(far, 'a'))
  await linkWithTimeoutOrCopy(from, join(far, 'b'))
  expect(await Promise.all([read(join(far, 'a')), read(join(far, 'b')), isHardLinked(from, join(far, 'a'))])).toEqual(['content', 'content', false])
  // A copy on another disk would not be shared.
  await expect(hardLinkFiles(from, join(far, 'a'))).rejects.toMatchObject({ name: 'OtherDiskError' })
  await writeFile(join(far, 'a'), 'changed')
  // "changed" is as long as "content", 7 bytes, so the sizes do not reveal the difference and the
  // bytes have to be compared.
  await expect(linkOrCopyFile(from, join(far, 'a'))).rejects.toMatchObject({ code: 'EEXIST' })
  expect(await readdir(far)).toEqual(['a', 'b'])
})

test('a shared file and the file of an instance become one, and part again', async () => {
  // `undefined` stands for a file that does not exist. An empty shared file counts as one without
  // content, so in the last case the instance's "mine" wins, although the shared file exists.
  const cases: { contents: (string | undefined)[]; result: string }[] = [
    { contents: [undefined, 'mine'], result: 'mine' },
    { contents: ['shared', 'mine'], result: 'shared' },
    { contents: ['shared', undefined], result: 'shared' },
    { contents: [undefined, undefined], result: '' },
    { contents: ['', 'mine'], result: 'mine' },
  ]
  for (const { contents, result } of cases) {
    const [shared, own] = await makeFiles(...contents)
    await hardLinkFiles(shared, own)
    expect([await isHardLinked(shared, own), await read(own)]).toEqual([true, result])
    await unHardLinkFiles(shared, own)
    // The second call finds two separate files and must leave them as they are.
    await unHardLinkFiles(shared, own)
    expect([await isHardLinked(shared, own), await read(own)]).toEqual([false, result])
    expect(await readdir(join(shared, '..'))).toEqual(['file-0', 'file-1'])
  }
  const [shared, own] = await makeFiles(undefined, undefined)
  // Without either file there is nothing to part, and none may be created.
  await unHardLinkFiles(shared, own)
  expect(await readdir(join(shared, '..'))).toEqual([])
})

test('a file that a program has put in the place of a shared one becomes the shared one, for all who share it', async () => {
  const [shared, mine, other, latest] = await makeFiles('a longer list', undefined, undefined, 'new list')
  for (const path of [mine, other]) await hardLinkFiles(shared, path)
  // The rename gives `mine` a new file, while `other` still shares the old one with `shared`. The
  // new text therefore has to be written into the shared file itself; a new file in its place
  // would cut off `other`. It is also shorter: if only its 8 bytes were overwritten, "new list
  // list" would remain.
  await rename(latest, mine)
  await restoreHardLink(shared, mine)
  expect([await read(other), await isHardLinked(shared, mine), await isHardLinked(shared, other)]).toEqual(['new list', true, true])
})

test('a tree is copied around what is already there', async () => {
  const [from, to] = await makeFiles(undefined, undefined)
  await mkdir(join(from, 'sub', 'skipped'), { recursive: true })
  await mkdir(join(to, 'sub'), { recursive: true })
  for (const name of ['old', 'sub/old', 'sub/new', 'sub/skipped/file']) await writeFile(join(from, name), 'new')
  // This file is read-only, as on a CD.
  await chmod(join(from, 'sub/new'), 0o444)
  for (const name of ['old', 'sub/old']) await writeFile(join(to, name), 'old')
  // If they were followed, two links back into the folder would make an endless copy.
  if (canLink) for (const name of ['one', 'two']) await symlink('..', join(from, 'sub', name))
  // The filter is asked before a folder is created, so `skipped` must not even appear as an empty
  // folder in the listing below.
  await copyPassively(from, to, (path) => !path.endsWith('skipped'))
  expect(await Promise.all(['old', 'sub/old', 'sub/new'].map((name) => read(join(to, name))))).toEqual(['old', 'old', 'new'])
  expect(await readdir(join(to, 'sub'))).toEqual(['new', 'old'])
  // The source has mode 0o444, without the owner's right to write. The copy gets it added, which
  // makes 0o644.
  expect((await stat(join(to, 'sub/new'))).mode & constants.S_IWUSR).toBeTruthy()
  // A missing source is no error: the call has to resolve without copying anything.
  await copyPassively(join(from, 'nowhere'), to)
})

test.runIf(canLinkFolders)('folders are linked', async () => {
  const [link] = await makeFiles(undefined)
  // `true` stands for a symbolic link; a junction would give `false`.
  expect(await linkDirectory(root, link)).toBe(true)
  expect(await readlink(link)).toBe(root)
})
