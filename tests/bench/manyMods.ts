import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { copyFile, mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { extractJavaClasses } from '../classfile/corpus.ts'
import type { Home } from '../driver/Home.ts'
import { createArchive } from '../support/createArchive.ts'
import { listFiles } from '../support/listFiles.ts'

const run = promisify(execFile)

const CLASSES_IN_MOD = 300

/** Creates the metadata files of a mod from its id and number. */
type ModKind = (id: string, number: number) => Promise<Record<string, string | Buffer>>

const createPicture = (size: number) => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), randomBytes(size)])

const fabric: ModKind = async (id, number) => {
  // Every fifth mod contains its libraries.
  const nested = number % 5 === 0 ? ['one', 'two', 'three'].map((name) => `${id}-${name}`) : []
  const files: Record<string, string | Buffer> = {}
  for (const name of nested) {
    const library = { 'fabric.mod.json': { id: name, version: '1.0.0' }, 'classes.bin': randomBytes(200_000) }
    files[`META-INF/jars/${name}.jar`] = await createArchive(library)
  }
  const jars = Object.keys(files).map((file) => ({ file }))
  const description = { id, version: '1.0.0', name: id, icon: 'logo.png', depends: { minecraft: '>=1.20' }, ...(jars.length > 0 && { jars }) }
  return { ...files, 'fabric.mod.json': JSON.stringify(description) }
}

const newForge: ModKind = async (id) => ({
  'META-INF/MANIFEST.MF': 'Manifest-Version: 1.0\nImplementation-Version: 1.0.0\n',
  'META-INF/mods.toml': `modLoader="javafml"
loaderVersion="[47,)"
[[mods]]
modId="${id}"
version="\${file.jarVersion}"
displayName="${id}"
logoFile="logo.png"
[[dependencies.${id}]]
modId="minecraft"
versionRange="[1.20,1.21)"`,
})

/** Mods for current versions of the game. */
export const newMods: ModKind = (id, number) => (number % 2 === 0 ? fabric : newForge)(id, number)

/** Mods for versions up to 1.12, whose metadata is partly in their classes. */
export const oldForgeMods: ModKind = async (id) => ({
  'mcmod.info': JSON.stringify([{ modid: id, name: id, version: '1.0.0', mcversion: '1.12.2', logoFile: 'logo.png' }]),
})

/** Creates mods of 1.3 MB each for a benchmark, from Java's own classes and incompressible images. */
export async function createMods(folder: string, kind: ModKind, count: number): Promise<void> {
  const work = `${folder}-work`
  await extractJavaClasses(join(work, 'classes'), '(com|java|javax|sun)/.*')
  const classes = listFiles(join(work, 'classes')).filter((name) => name.endsWith('.class'))
  const groups = Math.min(20, Math.floor(classes.length / CLASSES_IN_MOD))
  // The content is compressed only once, as doing so for every mod would take minutes.
  for (let group = 0; group < groups; group++) {
    const names = classes.slice(group * CLASSES_IN_MOD, (group + 1) * CLASSES_IN_MOD)
    await run('zip', ['-q', join(work, `${group}.zip`), ...names], { cwd: join(work, 'classes') })
  }
  await mkdir(folder, { recursive: true })
  for (let number = 0; number < count; number++) {
    const jar = join(folder, `mod${number}.jar`)
    const files = { ...(await kind(`mod${number}`, number)), 'logo.png': createPicture(30_000), 'textures.png': createPicture(500_000) }
    const content = join(work, 'content')
    for (const [name, bytes] of Object.entries(files)) {
      await mkdir(dirname(join(content, name)), { recursive: true })
      await writeFile(join(content, name), bytes)
    }
    await copyFile(join(work, `${number % groups}.zip`), jar)
    await run('zip', ['-q', '-r', jar, '.'], { cwd: content })
    await rm(content, { recursive: true })
  }
  await rm(work, { recursive: true })
}

/** Deletes the launcher's database of mods, so that it has to read them again. */
export async function forgetMods(home: Home) {
  const names = (await readdir(home.data)).filter((name) => name.startsWith('resource'))
  for (const name of names) await rm(join(home.data, name), { recursive: true })
}
