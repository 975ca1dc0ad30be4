/*
 * Runs checkNatives on small archives written to a test folder. The tests prove what was not
 * unpacked by deleting archives between two checks: a check that still succeeds cannot have opened
 * them. Each test therefore depends on the order of its steps, since the cache left by one check
 * decides what the next one does.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { beforeEach, expect, test } from 'vitest'
import { ZipFile } from 'yazl'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestFolder } from '#tests/support/folders'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import type { Platform } from '../versions/platform.ts'
import { Version } from '../versions/Version.ts'
import { checkNatives } from './natives.ts'

/**
 * Fixed, so that the expected files do not depend on the machine that runs the tests.
 */
const platform: Platform = { name: 'linux', version: '6.1.0', arch: 'x64' }

let folder: MinecraftFolder
let natives: string

beforeEach(async () => {
  folder = new MinecraftFolder(createTestFolder())
  // The same folder that checkNatives picks for the id "game" when no nativeRoot is given.
  natives = folder.getNativesRoot('game')
})

async function addLibrary(name: string, files: Record<string, string>) {
  // The classifier "natives-linux" makes checkNatives select the library.
  const library = Version.resolveLibrary({ name: `${name}:natives-linux`, extract: { exclude: ['left/out'] } })!
  const zip = new ZipFile()
  for (const [file, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), file)
  // The output stream finishes only after end(), so buffer() below would otherwise wait forever.
  zip.end()
  const path = folder.getLibraryByPath(library.path)
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, await buffer(zip.outputStream))
  return library
}

const check = (libraries: ResolvedVersion['libraries']) => checkNatives(folder, { id: 'game', libraries } as ResolvedVersion, { platform })
const readNative = (file: string) => readFile(join(natives, file), 'utf-8')

test('only what the platform needs is unpacked, and an unchanged version opens no archive again', async () => {
  // Only the first two entries qualify: one lies at the top, the other under linux/x64 and loses
  // its folders. In "org/lib/liblost.so", "org" is taken for the system and does not match.
  const first = await addLibrary('a:first:1', {
    'libtop.so': 'top',
    'linux/x64/org/libdeep.so': 'deep',
    'linux/arm64/org/libother.so': 'x',
    'windows/x64/org/deep.dll': 'x',
    'org/lib/liblost.so': 'x',
    'META-INF/MANIFEST.MF': 'x',
    'libtop.so.sha1': 'x',
  })
  // Yields no file, yet must be remembered as unpacked, or the last check of this test would look
  // for its archive.
  const empty = await addLibrary('a:empty:1', { 'windows/x64/only.dll': 'x' })
  // Two launches of the same version unpack native files into the same folder.
  await Promise.all([check([first, empty]), check([first, empty])])
  expect((await readdir(natives)).sort()).toEqual(['.json', 'libdeep.so', 'libtop.so'])
  expect(await readNative('libdeep.so')).toBe('deep')

  await rm(folder.libraries, { recursive: true })
  await check([first, empty])
})

test('a damaged file brings back its library, a new library only itself', async () => {
  const first = await addLibrary('b:first:1', { 'liba.so': 'a', 'libb.so': 'b' })
  const second = await addLibrary('c:second:1', { 'libc.so': 'c' })
  await check([first, second])
  // The digest of libb.so no longer matches, so both files of the first library are unpacked
  // again.
  await writeFile(join(natives, 'libb.so'), 'cut')
  // The second library is intact and must come from the cache, without its archive.
  await rm(folder.getLibraryByPath(second.path))
  await check([first, second])
  expect(await readNative('libb.so')).toBe('b')

  const third = await addLibrary('a:third:1', { 'libd.so': 'd' })
  await check([first, second, third])
  expect(await readNative('libd.so')).toBe('d')
  // The first library may have overwritten files of the others, so these are unpacked again.
  await expect(check([second, third])).rejects.toMatchObject({ code: 'ENOENT' })
})

test('one broken archive does not keep the others from being unpacked', async () => {
  const good = await addLibrary('a:good:1', { 'liba.so': 'a' })
  // Begins as a valid archive and is overwritten below with text that is no zip.
  const broken = await addLibrary('a:broken:1', {})
  const missing = await addLibrary('a:missing:1', {})
  await writeFile(folder.getLibraryByPath(broken.path), 'no archive')
  await rm(folder.getLibraryByPath(missing.path))
  // A single failure surfaces as itself, while two are joined into one error with a list. The good
  // library is cached although the check rejects.
  await expect(check([good, broken])).rejects.toMatchObject({ name: 'InvalidZipFile' })
  await expect(check([good, broken, missing])).rejects.toMatchObject({
    message: 'Some natives failed to extract',
    errors: { length: 2 },
  })
  expect(await readNative('liba.so')).toBe('a')

  // Writes a valid archive to the same path, so the object `broken` stays usable. With the good
  // archive deleted, only the cache can supply that library.
  await addLibrary('a:broken:1', { 'libb.so': 'b' })
  await rm(folder.getLibraryByPath(good.path))
  await check([good, broken])
  expect(await readNative('libb.so')).toBe('b')
})
