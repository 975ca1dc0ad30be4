/*
 * Opens folders and zip archives through one interface and checks that both give the same answers.
 * The helpers build an archive in memory and lay out the same names on disk. Later tests overwrite
 * bytes of such an archive in place, without changing its length, because the positions stored in
 * it would otherwise no longer fit.
 */
import { openSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { ZipFile } from 'yazl'
import { createTestFolder } from '#tests/support/folders'
import type { FileSystem } from './FileSystem.ts'
import { openFileSystem, resolveFileSystem } from './openFileSystem.ts'

const FILES = ['assets/a/x.png', 'assets/b.json', 'assets2/c.txt', 'pack.mcmeta']
/**
 * Five bytes in UTF-8, three for the byte order mark and two for the braces, which gives the
 * lengths of 5 expected below.
 */
const TEXT = '\ufeff{}'

async function createArchive(names: string[]): Promise<Buffer> {
  const archive = new ZipFile()
  for (const name of names) {
    if (name.endsWith('/')) archive.addEmptyDirectory(name)
    else archive.addBuffer(Buffer.from(TEXT), name)
  }
  archive.end()
  return buffer(archive.outputStream as NodeJS.ReadableStream)
}

async function openBoth(): Promise<[folder: FileSystem, archive: FileSystem]> {
  const root = join(createTestFolder(), 'folder.zip')
  for (const name of FILES) {
    await mkdir(dirname(join(root, name)), { recursive: true })
    await writeFile(join(root, name), TEXT)
  }
  // The archive has an entry for `assets/` but none for `assets/a`, which exists only through the
  // name of its file.
  await writeFile(`${root}.jar`, await createArchive(['assets/', ...FILES]))
  return [await openFileSystem(root), await openFileSystem(`${root}.jar`)]
}

test('a folder and an archive of it are read alike', async () => {
  for (const fs of await openBoth()) {
    expect((await fs.listFiles('')).sort()).toEqual(['assets', 'assets2', 'pack.mcmeta'])
    expect((await fs.listFiles('assets')).sort()).toEqual(['a', 'b.json'])
    const folders = ['assets', 'assets/a', 'assets/a/', 'assets/b.json'].map((name) => fs.isDirectory(name))
    expect(await Promise.all(folders)).toEqual([true, true, true, false])
    const present = ['', 'assets/a', 'assets/b.json', 'asset'].map((name) => fs.existsFile(name))
    expect(await Promise.all(present)).toEqual([true, true, true, false])
    expect(await fs.missingFile('asset')).toBe(true)
    expect(await fs.readFile('pack.mcmeta', 'utf-8')).toBe(TEXT)
    expect(await fs.readFile('pack.mcmeta', 'base64')).toBe(Buffer.from(TEXT).toString('base64'))
    await expect(fs.readFile('missing')).rejects.toThrow('missing')

    const walked: string[] = []
    await fs.walkFiles('assets', async (path) => void walked.push(`${path} ${(await fs.readFile(path)).length}`))
    expect(walked.sort()).toEqual([`${fs.join('assets', 'a', 'x.png')} 5`, `${fs.join('assets', 'b.json')} 5`])

    // `cd` moves the root from which later paths start: first to `assets/a`, then up to `assets`,
    // where `b.json` is found.
    fs.cd('assets/./a')
    expect(await fs.listFiles('')).toEqual(['x.png'])
    fs.cd('..')
    expect(await fs.readFile('b.json')).toHaveLength(5)
    expect(fs.root.endsWith(fs.join('', 'assets'))).toBe(true)
    fs.close()
  }
})

test('an archive has no way out of itself, and one odd name does not spoil it', async () => {
  const path = join(createTestFolder(), 'odd.zip')
  // Each placeholder is as long as its replacement. `C__` has to be replaced before `__`, or it
  // would become `C..`. Latin-1 turns each byte into one character and back, so the binary parts
  // survive.
  const archive = await createArchive(['C__x/a.txt', '_x/b.txt', 'x/__/evil.txt', 'x_c.txt'])
  // The archive library refuses to write such names, but other programs do it.
  const odd = archive.toString('latin1').replaceAll('C__', 'C:/').replaceAll('_x/b', '/x/b').replaceAll('__', '..').replaceAll('x_c', 'x\\c')
  await writeFile(path, odd, 'latin1')
  for (const source of [path, await readFile(path), openSync(path, 'r')]) {
    const fs = await openFileSystem(source)
    expect(await fs.listFiles('x')).toEqual(['a.txt', 'b.txt', 'c.txt'])
    // Climbing stops at the archive's root, so this ends in `x`, and `/b.txt` is then looked up
    // there.
    fs.cd('../../x')
    expect(await fs.readFile('/b.txt', 'utf-8')).toBe(TEXT)
    expect(await resolveFileSystem(fs)).toBe(fs)
    fs.close()
    expect(fs.isClosed()).toBe(true)
    await expect(fs.readFile('b.txt')).rejects.toThrow()
  }
})

test('names keep their letters, whether or not the archive says how they are written', async () => {
  const archive = await createArchive(['My Wörld/世界.txt', 'Wxrld.txt'])
  // Clears the flags in each central directory record, among them the one that declares a name to
  // be UTF-8.
  for (let at = archive.indexOf('PK\x01\x02'); at >= 0; at = archive.indexOf('PK\x01\x02', at + 1)) archive.writeUInt16LE(0, at + 8)
  // Old programs encode an "ö" like this.
  archive[archive.lastIndexOf('Wxrld') + 1] = 0x94
  const fs = await openFileSystem(archive)
  // Without the flag, only the bytes can tell: the first name is valid UTF-8, while a lone 0x94 is
  // not.
  expect(await fs.listFiles('')).toEqual(['My Wörld', 'Wörld.txt'])
  expect(await fs.readFile('My Wörld/世界.txt', 'utf-8')).toBe(TEXT)
})

test('what cannot be opened says why; a file that would fill the memory is not read', async () => {
  const path = join(createTestFolder(), 'large.zip')
  await expect(openFileSystem(path)).rejects.toMatchObject({ code: 'ENOENT' })
  await writeFile(path, 'no archive')
  await expect(openFileSystem(path)).rejects.toMatchObject({ name: 'InvalidZipFile' })
  const archive = await createArchive(['a'])
  // Changes the unpacked size that the central directory states to 1 GiB, though the content has
  // five bytes. Opening still succeeds; only reading the file is refused.
  archive.writeUInt32LE(2 ** 30, archive.lastIndexOf('PK\x01\x02') + 24)
  await expect((await openFileSystem(archive)).readFile('a')).rejects.toMatchObject({ name: 'FileTooLargeError' })
})
