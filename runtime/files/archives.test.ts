/*
 * Runs the zip tasks and functions on real files, mostly as a round trip: ZipTask writes an
 * archive, `open` and `readAllEntries` read it back, and UnzipTask or `readEntry` gets the
 * contents out. Other tests use altered entries, names in old encodings or missing files, and
 * check both the error and what is left on disk. The last test steers running tasks through pause,
 * resume and cancel with the helpers at the end.
 */
import { randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { TaskState } from '#shared/tasks/TaskState'
import { createArchive } from '#tests/support/createArchive'
import { createTestFolder } from '#tests/support/folders'
import { UnzipTask } from '../core/tasks/UnzipTask.ts'
import { ZipTask } from '../core/tasks/ZipTask.ts'
import { isSameFile } from './isSameFile.ts'
import { filterEntries, getEntriesRecord, open, readAllEntries, readEntry, walkEntriesGenerator, type Entry } from './zip.ts'

/**
 * All tests share this folder, so each uses file names of its own. The search for leftovers named
 * "broken" relies on that.
 */
const root = createTestFolder()
const at = (...parts: string[]) => join(root, ...parts)

async function makeWorld() {
  await mkdir(at('world', 'region'), { recursive: true })
  await mkdir(at('world', 'empty'))
  await writeFile(at('world', 'level.dat'), 'level')
  // Random bytes hardly compress, so the archive stays about as large as its content.
  await writeFile(at('world', 'region', 'r.0.0.mca'), randomBytes(3_000_000))
}

test('a folder comes out of an archive as it went in, with its progress counted in bytes', async () => {
  await makeWorld()
  const zipTask = new ZipTask(at('out', 'world.zip'))
  await zipTask.includeAs(at('world'))
  zipTask.addBuffer(Buffer.from('{}'), 'meta/info.json')
  zipTask.addReadStream(Readable.from(['a', 'b']), 'meta/stream.txt')
  await zipTask.startAndWait()
  // Zipping counts the bytes of the finished archive, while unzipping below counts the bytes of
  // the extracted content.
  expect(zipTask.progress).toBe((await stat(at('out', 'world.zip'))).size)

  const zip = await open(at('out', 'world.zip'))
  const entries = await readAllEntries(zip)
  // Folders have entries of their own that end in a slash, even the empty one. The added buffer
  // and stream bring no entry for "meta/", and the name "world" itself does not appear.
  const names = ['empty/', 'level.dat', 'meta/info.json', 'meta/stream.txt', 'region/', 'region/r.0.0.mca']
  expect(Object.keys(getEntriesRecord(entries)).sort()).toEqual(names)

  // The last argument chooses the target path of an entry. Here it drops "meta/", so both files
  // land directly in the copy.
  const unzipTask = new UnzipTask(zip, entries, at('copy'), async (entry) => entry.fileName.replace('meta/', ''))
  await unzipTask.startAndWait()
  zip.close()
  // 5 bytes of "level", 3,000,000 of the region, 2 of "{}" and 2 of "ab" make 3,000,009.
  expect(unzipTask).toMatchObject({ total: 3_000_009, progress: 3_000_009 })
  expect((await readdir(at('copy'))).sort()).toEqual(['empty', 'info.json', 'level.dat', 'region', 'stream.txt'])
  expect(await readFile(at('copy', 'stream.txt'), 'utf8')).toBe('ab')
  expect(await isSameFile(at('copy', 'region', 'r.0.0.mca'), at('world', 'region', 'r.0.0.mca'))).toBe(true)
})

test('what a game writes after an archive was begun is in it, and fails nothing', async () => {
  const task = new ZipTask(at('played.zip'))
  // While the large first file is added to the archive, the others change.
  const sizes = { 'first.mca': 3_000_000, 'grows.mca': 1000, 'shrinks.mca': 1000 }
  for (const [name, size] of Object.entries(sizes)) {
    await writeFile(at(name), randomBytes(size))
    // The files are included while they have their first sizes, so whatever the task learns of
    // them here is outdated when it starts.
    await task.includeAs(at(name), name)
  }
  Object.assign(sizes, { 'grows.mca': 2000, 'shrinks.mca': 500 })
  for (const name of ['grows.mca', 'shrinks.mca'] as const) await writeFile(at(name), randomBytes(sizes[name]))
  await task.startAndWait()
  const zip = await open(at('played.zip'))
  // The comparison is with the files as they are now: 2000 bytes for the one that grew and 500 for
  // the one that shrank, not 1000 each.
  for (const entry of await readAllEntries(zip)) expect((await readEntry(zip, entry)).equals(await readFile(at(entry.fileName)))).toBe(true)
  zip.close()
})

test('what the disk has no room for is not begun', async () => {
  const zip = await open(await createArchive({ 'a.txt': 'a' }))
  // Only the entries in memory claim 2 ** 50 bytes each; the archive itself is tiny. The claim
  // alone must make the task refuse, before any file is created.
  const entries = (await readAllEntries(zip)).map((entry) => Object.assign(entry, { uncompressedSize: 2 ** 50 }))
  await expect(new UnzipTask(zip, entries, at('full')).startAndWait()).rejects.toMatchObject({ code: 'ENOSPC' })
  expect(await readdir(at('full'))).toEqual([])
})

test('entries are found by name and by test in one walk, which may end early', async () => {
  const task = new ZipTask(at('pack.zip'))
  task.addBuffer(Buffer.from('one'), 'a/manifest.json')
  task.addBuffer(Buffer.from('two'), 'b/manifest.json')
  await task.startAndWait()

  const bytes = await readFile(at('pack.zip'))
  const zip = await open(bytes)
  const isManifest = (entry: Entry) => entry.fileName.endsWith('manifest.json')
  // The answers stand in the order of the wishes. A string must equal the whole path, so plain
  // "manifest.json" finds nothing, while the function fits both entries and is expected to give
  // the second.
  const [first, last, none] = await filterEntries(zip, ['a/manifest.json', isManifest, 'manifest.json'])
  expect([first?.fileName, last?.fileName, none]).toEqual(['a/manifest.json', 'b/manifest.json', undefined])
  expect(String(await readEntry(zip, last!))).toBe('two')

  const other = await open(bytes)
  for await (const entry of walkEntriesGenerator(other)) {
    expect(String(await readEntry(other, entry))).toBe('one')
    // Leaving the loop ends the generator, which must not close the archive: the caller may still
    // read from it.
    break
  }
  expect(other.isOpen).toBe(true)
})

/** Creates an archive as Windows writes it in other languages: without the encoding of the names. */
async function createForeignArchive(names: string[], encoding: string): Promise<Buffer> {
  // Latin-1 maps each byte to one character, so the encoded names survive as strings, and a
  // string's length is the name's length in bytes.
  const bytes = names.map((name) => iconv.encode(name, encoding).toString('latin1'))
  const stand = (name: string, index: number) => `${index}`.padEnd(name.length, '~')
  let text = (await createArchive(Object.fromEntries(bytes.map((name, index) => [stand(name, index), ''])))).toString('latin1')
  // A name occurs both before its entry's data and in the central directory, so every occurrence
  // is replaced.
  for (const [index, name] of bytes.entries()) text = text.replaceAll(stand(name, index), name)
  const archive = Buffer.from(text, 'latin1')
  // This signature starts each record of the central directory, and the flags are 8 bytes after
  // it. Clearing them removes the mark that says a name is UTF-8. Here `at` is an offset and hides
  // the path helper.
  for (let at = archive.indexOf('PK\x01\x02'); at !== -1; at = archive.indexOf('PK\x01\x02', at + 1)) archive.writeUInt16LE(0, at + 8)
  return archive
}

test.each([
  ['gb18030', ['overrides/config/设置.txt', 'overrides/mods/[机械动力]create.jar']],
  ['big5', ['說明.txt']],
  ['cp932', ['saves/新しい世界/level.dat']],
  ['cp949', ['saves/새로운 세계/level.dat']],
  ['cp866', ['Настройки.txt']],
  ['cp437', ['config/Größe.txt']],
  ['utf8', ['说明.txt', 'Größe.txt']],
])('names in %s are read without being told', async (encoding, names) => {
  // The encoding is given only to the builder. `open` receives nothing but the bytes, so the names
  // have to reveal it.
  const zip = await open(await createForeignArchive(names, encoding))
  expect((await readAllEntries(zip)).map((entry) => entry.fileName)).toEqual(names)
})

test('an entry that is longer or shorter than it says is not read', async () => {
  const task = new ZipTask(at('lies.zip'))
  task.addBuffer(Buffer.alloc(1000), 'a.txt')
  await task.startAndWait()
  const zip = await open(at('lies.zip'))
  const [entry] = await readAllEntries(zip)
  // The true size is 1000, so these are one byte too few and one too many. The same entry object
  // is changed in place each time.
  for (const size of [999, 1001]) await expect(readEntry(zip, Object.assign(entry, { uncompressedSize: size }))).rejects.toThrow()
  zip.close()
})

test('what is no archive, or is not there, is told apart', async () => {
  await writeFile(at('text.zip'), 'hello')
  await expect(open(at('text.zip'))).rejects.toMatchObject({ name: 'InvalidZipFile', message: 'Invalid zip file' })
  await expect(open(at('missing.zip'))).rejects.toMatchObject({ code: 'ENOENT' })
})

test('nothing is written outside of the folder that is extracted into', async () => {
  const task = new ZipTask(at('evil.zip'))
  task.addBuffer(Buffer.from('good'), 'good.txt')
  task.addBuffer(Buffer.from('evil'), 'evil.txt')
  await task.startAndWait()
  const zip = await open(at('evil.zip'))
  const entries = await readAllEntries(zip)
  // From the folder "safe", this path leads to the root of the test folder, which is where the
  // last check looks.
  const climb = (entry: Entry) => (entry.fileName === 'evil.txt' ? '../evil.txt' : entry.fileName)
  await expect(new UnzipTask(zip, entries, at('safe'), climb).startAndWait()).rejects.toMatchObject({ name: 'PathOutsideError' })
  expect(await readdir(root)).not.toContain('evil.txt')
})

test('a file that cannot be added fails the archive, before it starts as well as after, and an earlier one stays', async () => {
  await writeFile(at('broken.zip'), 'earlier')
  const task = new ZipTask(at('broken.zip'))
  task.addFile(at('nowhere'), 'nowhere')
  // The pause gives the missing file time to fail before the task is started. The error has to be
  // kept until `startAndWait` can report it.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect(task.startAndWait()).rejects.toMatchObject({ code: 'ENOENT' })

  // One chunk arrives before the error, so this failure comes in the middle of an entry.
  async function* breakOff() {
    yield 'some'
    throw new Error('lost')
  }
  const other = new ZipTask(at('broken.zip'))
  other.addReadStream(Readable.from(breakOff()), 'lost')
  await expect(other.startAndWait()).rejects.toThrow('lost')
  expect(await readFile(at('broken.zip'), 'utf8')).toBe('earlier')
  // No partial archive may remain beside the earlier one, under any name that contains "broken".
  expect((await readdir(root)).filter((name) => name.includes('broken'))).toEqual(['broken.zip'])
  // The target is an existing folder; which of the two codes is reported depends on the platform.
  await expect(new ZipTask(root).startAndWait()).rejects.toMatchObject({ code: expect.stringMatching(/EISDIR|EPERM/) })
})

test('both tasks rest while they are paused and stop when they are cancelled', async () => {
  await writeFile(at('big'), randomBytes(20_000_000))
  const zipTask = new ZipTask(at('big.zip'))
  zipTask.addFile(at('big'), 'big')
  // Not awaited yet, so that the task can be paused while it is at work.
  const zipping = zipTask.startAndWait()
  await restAndGoOn(zipTask)
  await zipping

  const zip = await open(at('big.zip'))
  const entries = await readAllEntries(zip)
  const unzipTask = new UnzipTask(zip, entries, at('big-copy'))
  const unzipping = unzipTask.startAndWait()
  await restAndGoOn(unzipTask)
  await unzipping
  expect((await stat(at('big-copy', 'big'))).size).toBe(20_000_000)

  for (const task of [unzipAgain(), zipAgain()]) {
    // The expectation is attached before the cancellation, so that the rejection has a handler
    // when it comes.
    const run = expect(task.startAndWait()).rejects.toMatchObject({ name: 'CancelledError' })
    await untilProgress(task)
    // Cancelling follows a pause, so it also has to end a task that is at rest.
    await task.pause()
    await task.cancel(1000)
    await run
    expect(task.progress).toBeLessThan(20_000_000)
    expect(task.state).toBe(TaskState.Cancelled)
  }
  // Nothing in this test calls `close`; the archive is expected to be closed after its extraction
  // was cancelled.
  expect(zip.isOpen).toBe(false)

  function unzipAgain() {
    return new UnzipTask(zip, entries, at('big-cancelled'))
  }
  function zipAgain() {
    const task = new ZipTask(at('big-cancelled.zip'))
    task.addFile(at('big'), 'big')
    return task
  }
})

/**
 * Waits until the first bytes are counted, so that a pause or cancellation meets a task in the
 * middle of its work.
 */
async function untilProgress(task: ZipTask | UnzipTask) {
  while (task.progress === 0) await new Promise((resolve) => setTimeout(resolve, 1))
}

async function restAndGoOn(task: ZipTask | UnzipTask) {
  await untilProgress(task)
  await task.pause()
  expect(task.state).toBe(TaskState.Paused)
  // A chunk that was under way may still be counted shortly after the pause. Progress is therefore
  // noted 20 ms later, and must then stand still for 50 ms.
  await new Promise((resolve) => setTimeout(resolve, 20))
  const { progress } = task
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(task.progress).toBe(progress)
  await task.resume()
}
