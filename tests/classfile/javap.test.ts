import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import pLimit from 'p-limit'
import { describe, expect, it } from 'vitest'
import { createTestFolder } from '../support/folders.ts'
import { compileFixtures, findClassFiles } from './compileFixtures.ts'
import { DEBIAN_JARS, extractJavaClasses } from './corpus.ts'
import { describeClass } from './describeClass.ts'
import { describeWithJavap } from './describeWithJavap.ts'

// This test compares about 150 classes. The following command compares all of them, which takes minutes:
// ALL_CLASSES=1 npx vitest run --project unit tests/classfile/javap.test.ts

const wantsAll = Boolean(process.env.ALL_CLASSES)
/** Number of classes that each test compares. */
const SAMPLE = wantsAll ? Infinity : 60
/** Maximum number of classes for one run of javap. */
const PART = 200
const run = promisify(execFile)

describe('The reader of class files agrees with javap about', { timeout: wantsAll ? 1_800_000 : 60_000 }, () => {
  it('records, lambdas, modules, annotations of types and wide instructions', async () => {
    await compare(await compileFixtures(createTestFolder()))
  })

  it("Java's own classes", async () => {
    const folder = createTestFolder()
    const classes = wantsAll ? '((com|java|javax|sun)/.*|module-info.class)' : '(java/util/[A-M][^/]*|module-info.class)'
    await extractJavaClasses(folder, classes)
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
  const step = Math.max(Math.ceil(files.length / SAMPLE), 1)
  const sample = files.filter((_, index) => index % step === 0)
  const parts = Array.from({ length: Math.ceil(sample.length / PART) }, (_, part) => sample.slice(part * PART, (part + 1) * PART))
  const limit = pLimit(Math.ceil(availableParallelism() / 2))
  await limit.map(parts, async (part) => {
    const expected = await describeWithJavap(part)
    expect(expected.length).toBe(part.length)
    for (const [index, file] of part.entries()) expect(describeClass(await readFile(file)), file).toEqual(expected[index])
  })
}
