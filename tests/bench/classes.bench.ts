import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { API_LEVEL_5 } from '#classfile/apiLevel'
import { ClassReader } from '#classfile/ClassReader'
import { ClassVisitor } from '#classfile/ClassVisitor'
import { openFileSystem } from '#runtime/formats/fileSystem/openFileSystem'
import { DEBIAN_JARS, extractJavaClasses } from '../classfile/corpus.ts'
import { compare, type Measurement } from './Benchmark.ts'

const run = promisify(execFile)

/** Compares the time for reading the annotations of every class in many jars with that for only unpacking the jars. */
export default async (): Promise<Measurement[]> => {
  const folder = await mkdtemp(join(tmpdir(), 'classes-'))
  try {
    const jars = [await packJavaClasses(folder), ...DEBIAN_JARS]
    const ours: number[] = []
    const theirs: number[] = []
    let classes = 0
    for (let round = 0; round < 5; round++) {
      theirs.push(await measure(() => run('sh', ['-c', 'for jar; do unzip -p "$jar" > /dev/null; done', 'sh', ...jars])))
      classes = 0
      ours.push(
        await measure(async () => {
          for (const jar of jars) classes += await readAnnotations(jar)
        }),
      )
    }
    return [compare(`the annotations of ${classes} classes in ${jars.length} jars`, ours, 'unzip -p', theirs, 2)]
  } finally {
    await rm(folder, { recursive: true })
  }
}

/** Packs Java's own classes, as the jars on common machines are too small. */
async function packJavaClasses(folder: string): Promise<string> {
  const classes = join(folder, 'classes')
  await extractJavaClasses(classes, '(com|java|javax|sun)/.*')
  await run('jar', ['--create', '--no-manifest', '--file', join(folder, 'java.jar'), '-C', classes, '.'])
  return join(folder, 'java.jar')
}

/** Reads the annotations of all classes in a jar, and returns the number of classes. */
async function readAnnotations(jar: string): Promise<number> {
  const files = await openFileSystem(jar)
  let classes = 0
  await files.walkFiles('/', async (path) => {
    if (!path.endsWith('.class')) return
    new ClassReader(await files.readFile(path)).accept(new ClassVisitor(API_LEVEL_5))
    classes++
  })
  files.close()
  return classes
}

async function measure(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
