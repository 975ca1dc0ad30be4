/*
 * Tests the merge of Forge for 1.4 into the game's jar, with real jars in a temporary folder, and
 * the parser of jar manifests, with bytes in memory.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { createJar, type JarFiles } from '#tests/world/jars'
import { getEntriesRecord, open, readAllEntries, readEntry } from '../../../files/zip.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { parseManifest } from '../jarManifest.ts'
import { installFromUniversalJar } from './legacyForge.ts'

test('the Forge of 1.4 becomes one jar with the game, in which its own classes count', async () => {
  const folder = new MinecraftFolder(createTestFolder())
  const universal = folder.getLibraryByPath('universal.jar')
  // Both jars have `b`, so the result shows which one wins. The signature file must disappear.
  const jars: Record<string, JarFiles> = {
    [folder.getVersionJar('1.4.7')]: { a: 'game', b: 'game', 'META-INF/MAKER.SF': '' },
    [universal]: { b: 'forge', c: 'forge' },
  }
  for (const [path, files] of Object.entries(jars)) {
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, await createJar(files))
  }
  const name = 'net.minecraftforge:forge:1.4.7-6.6.2.534'
  const id = await installFromUniversalJar(universal, folder, name, '1.4.7')
  // The four empty objects stand for the fixed libraries that follow Forge: they check the number,
  // not the content.
  expect(JSON.parse(readFileSync(folder.getVersionJson(id), 'utf8'))).toMatchObject({
    id: '1.4.7-forge-1.4.7-6.6.2.534',
    libraries: [{ name }, {}, {}, {}, {}],
  })
  const zip = await open(folder.getLibraryByPath('net/minecraftforge/forge/1.4.7-6.6.2.534/forge-1.4.7-6.6.2.534.jar'))
  // The order counts as well: `b` keeps its place from the game's jar, though its content is
  // Forge's.
  const entries = Object.entries(getEntriesRecord(await readAllEntries(zip)))
  expect(await Promise.all(entries.map(async ([path, entry]) => [path, String(await readEntry(zip, entry))]))).toEqual([
    ['a', 'game'],
    ['b', 'forge'],
    ['c', 'forge'],
  ])
  zip.close()
})

test('a manifest is read with any line ends, and with lines that are broken within a character', () => {
  const text = Buffer.from('Main-Class: a.Main\nClass-Path: libraries/ü.jar b.jar\n\nName: x\nMain-Class: wrong\n')
  // `ü` has two bytes in UTF-8, and `indexOf` on a buffer counts bytes, so this is the position
  // between them.
  const middle = text.indexOf('ü') + 1
  // A line break and a space continue a manifest's line.
  const broken = Buffer.concat([text.subarray(0, middle), Buffer.from('\n '), text.subarray(middle)])
  // Latin-1 maps each byte to one character and back, so the halves of `ü` survive the change of
  // line ends. UTF-8 would replace them.
  for (const content of [broken, Buffer.from(broken.toString('latin1').replaceAll('\n', '\r\n'), 'latin1')]) {
    // The second `Main-Class` comes after an empty line, so it belongs to a named section and must
    // not count.
    expect(parseManifest(content)).toEqual({ mainClass: 'a.Main', classPath: ['libraries/ü.jar', 'b.jar'] })
  }
})
