import { readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { listFiles } from '../support/listFiles.ts'
import { runJavaTool } from '../world/jars.ts'

/** Compiles the Java classes in `fixtures/` for tests of the class reader, and returns the paths of the class files. */
export async function compileFixtures(folder: string): Promise<string[]> {
  const sources = join(import.meta.dirname, 'fixtures')
  const large = join(folder, 'Large.java')
  await writeFile(large, writeLargeClass())
  const files = (await readdir(sources)).map((name) => join(sources, name))
  await runJavaTool('javac', '-g', '-parameters', '-encoding', 'UTF-8', '-Xlint:none', '-d', folder, ...files, large)
  return findClassFiles(folder)
}

export async function findClassFiles(folder: string): Promise<string[]> {
  return listFiles(folder)
    .filter((name) => name.endsWith('.class'))
    .map((name) => join(folder, name))
}

/** Writes a class with so many variables and such long jumps that the compiler needs wide instructions. */
function writeLargeClass(): string {
  const variables = Array.from({ length: 300 }, (_, index) => `int v${index} = ${index};`)
  const steps = Array.from({ length: 6000 }, (_, index) => `v${index % 300} += 1000;`)
  return `package fixtures; class Large { void run() { ${variables.join(' ')} while (v299 > 0) { ${steps.join(' ')} } } }`
}
