import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readFile, realpath } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { basename, delimiter, join } from 'node:path'
import { promisify } from 'node:util'
import pLimit from 'p-limit'
import { describe, expect, it } from 'vitest'
import { createTestFolder } from '../support/folders.ts'
import { compileFixtures, findClassFiles } from './compileFixtures.ts'
import { describeClass } from './describeClass.ts'
import { describeWithJavap } from './describeWithJavap.ts'

// Compares a few hundred classes. To compare all, which takes minutes:
// ALL_CLASSES=1 npx vitest run --project unit tests/classfile/javap.test.ts

const wantsAll = Boolean(process.env.ALL_CLASSES)
const SAMPLE = 150
const run = promisify(execFile)

/** Where Debian puts the jars of its packages. They come from other compilers, and go back to Java 5. */
const DEBIAN_JARS = ['guava', 'commons-io', 'commons-lang3', 'jansi', 'maven3-core', 'plexus-utils2', 'wagon-http-shaded']
  .map((name) => `/usr/share/java/${name}.jar`)
  .filter((jar) => existsSync(jar))

describe('The reader of class files agrees with javap about', { timeout: wantsAll ? 1_800_000 : 60_000 }, () => {
  it('records, lambdas, modules, annotations of types and wide instructions', async () => {
    await compare(await compileFixtures(createTestFolder()))
  })

  it("Java's own classes", async () => {
    const folder = createTestFolder()
    const classes = wantsAll ? '(com|java|javax|sun)/.*' : '(java/util/[A-M][^/]*|module-info.class)'
    await run('jimage', ['extract', '--dir', folder, '--include', `regex:/java[.][^/]*/${classes}`, await findJavaModules()])
    await compare(await findClassFiles(folder))
  })

  it.runIf(DEBIAN_JARS.length > 0)('classes of many libraries', async () => {
    const folder = createTestFolder()
    for (const jar of DEBIAN_JARS) await run('unzip', ['-q', jar, '*.class', '-d', join(folder, basename(jar))])
    await compare(await findClassFiles(folder))
  })
})

async function compare(files: string[]): Promise<void> {
  expect(files).not.toEqual([])
  const step = wantsAll ? 1 : Math.ceil(files.length / SAMPLE)
  const sample = files.filter((_, index) => index % step === 0)
  const limit = pLimit(Math.ceil(availableParallelism() / 2))
  const parts = Array.from({ length: Math.ceil(sample.length / SAMPLE) }, (_, part) => sample.slice(part * SAMPLE, (part + 1) * SAMPLE))
  await limit.map(parts, async (part) => {
    const expected = await describeWithJavap(part)
    expect(expected.length).toBe(part.length)
    for (const [index, file] of part.entries()) expect(describeClass(await readFile(file)), file).toEqual(expected[index])
  })
}

/** Java keeps its own classes in one file. */
async function findJavaModules(): Promise<string> {
  for (const folder of process.env.PATH!.split(delimiter)) {
    if (existsSync(join(folder, 'jimage'))) return join(await realpath(join(folder, 'jimage')), '../../lib/modules')
  }
  throw new Error('Java is not installed.')
}
