import { randomBytes } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { extractJavaClasses } from '../classfile/corpus.ts'
import { createArchive } from '../support/createArchive.ts'

const CLASSES_IN_MOD = 300
const PICTURE_START = Buffer.from('89504e470d0a1a0a', 'hex')

/** How a mod describes itself, by the number of the mod. */
export type ModKind = (id: string, number: number) => Promise<Record<string, Buffer>>

const createPicture = (size: number) => Buffer.concat([PICTURE_START, randomBytes(size)])

const fabric: ModKind = async (id, number) => {
  // Every fifth carries others, as libraries are carried along.
  const nested = number % 5 === 0 ? ['one', 'two', 'three'].map((name) => `${id}-${name}`) : []
  const jars = nested.map((name) => ({ file: `META-INF/jars/${name}.jar` }))
  const description = { schemaVersion: 1, id, version: '1.0.0', name: id, icon: 'icon.png', depends: { minecraft: '>=1.20' }, ...(jars.length && { jars }) }
  const files: Record<string, Buffer> = { 'fabric.mod.json': Buffer.from(JSON.stringify(description)), 'icon.png': createPicture(30_000) }
  for (const name of nested) {
    const content = await createArchive({ 'fabric.mod.json': { id: name, version: '1.0.0' }, 'classes.bin': randomBytes(200_000) })
    files[`META-INF/jars/${name}.jar`] = content
  }
  return files
}

const newForge: ModKind = async (id) => ({
  'META-INF/MANIFEST.MF': Buffer.from('Manifest-Version: 1.0\r\nImplementation-Version: 1.0.0\r\n\r\n'),
  'META-INF/mods.toml': Buffer.from(
    `modLoader="javafml"\nloaderVersion="[47,)"\nlicense="MIT"\n[[mods]]\nmodId="${id}"\nversion="\${file.jarVersion}"\ndisplayName="${id}"\nlogoFile="logo.png"\n[[dependencies.${id}]]\nmodId="minecraft"\nmandatory=true\nversionRange="[1.20,1.21)"\nordering="NONE"\nside="BOTH"\n`,
  ),
  'logo.png': createPicture(30_000),
})

/** What a game of today has. */
export const newMods: ModKind = (id, number) => (number % 2 === 0 ? fabric : newForge)(id, number)

/** Before version 1.13 of the game, much of what there is to know stands in the classes alone. */
export const oldForgeMods: ModKind = async (id) => ({
  'mcmod.info': Buffer.from(JSON.stringify([{ modid: id, name: id, version: '1.0.0', mcversion: '1.12.2', logoFile: 'logo.png' }])),
  'logo.png': createPicture(30_000),
})

/** Fills a folder with mods of 1.3 MB on average: Java's own classes, and pictures that cannot be compressed. */
export async function createMods(folder: string, kind: ModKind, count: number): Promise<void> {
  const classes = join(folder, '.classes')
  await extractJavaClasses(classes, '(com|java|javax|sun)/.*')
  const names = (await readdir(classes, { recursive: true })).filter((name) => name.endsWith('.class')).sort()
  await mkdir(folder, { recursive: true })
  for (let number = 0; number < count; number++) {
    const archive = new ZipFile()
    for (const [name, content] of Object.entries(await kind(`mod${number}`, number))) archive.addBuffer(content, name)
    for (let index = 0; index < CLASSES_IN_MOD; index++) {
      const name = names[(number * CLASSES_IN_MOD + index) % names.length]
      archive.addBuffer(await readFile(join(classes, name)), name.split('/').slice(1).join('/'))
    }
    archive.addBuffer(createPicture(500_000), 'assets/textures.png')
    archive.end()
    await pipeline(archive.outputStream as NodeJS.ReadableStream, createWriteStream(join(folder, `mod${number}.jar`)))
  }
  await rm(classes, { recursive: true })
}
