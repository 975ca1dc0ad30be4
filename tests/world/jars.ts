import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { ZipFile } from 'yazl'
import { listFiles } from '../support/listFiles.ts'
import { makeOnce } from './makeOnce.ts'

/** Runs one of Java's tools, with options for a fast start, as the tools only run briefly. */
export const runJavaTool = (name: string, ...args: string[]) =>
  promisify(execFile)(name, ['-J-XX:TieredStopAtLevel=1', '-J-XX:+UseSerialGC', ...args], { maxBuffer: Infinity })

/** Content of a jar, by path. */
export type JarFiles = Record<string, Buffer | string>

/**
 * Creates a jar from its files.
 * @param mainClass main class of the jar, if it is a program
 */
export async function createJar(files: JarFiles, mainClass?: string): Promise<Buffer> {
  const manifest = `Manifest-Version: 1.0\r\n${mainClass ? `Main-Class: ${mainClass}\r\n` : ''}\r\n`
  const zip = new ZipFile()
  for (const [path, content] of Object.entries({ 'META-INF/MANIFEST.MF': manifest, ...files })) {
    zip.addBuffer(Buffer.from(content), path, { mtime: new Date(2000, 0) })
  }
  zip.end()
  return buffer(zip.outputStream)
}

/** Compiles all sources of a folder, and those in `texts`, for Java 8 and later. */
export async function compileJava(sourceFolder: string | undefined, texts: Record<string, string> = {}): Promise<Record<string, Buffer>> {
  const sources = sourceFolder ? listFiles(sourceFolder).map((path) => join(sourceFolder, path)) : []
  const contents = await Promise.all(sources.map((source) => readFile(source, 'utf8')))
  const output = await makeOnce('classes', [contents, texts], (output) =>
    inFolder(async (folder) => {
      for (const [name, text] of Object.entries(texts)) {
        const source = join(folder, name)
        await mkdir(dirname(source), { recursive: true })
        await writeFile(source, text)
        sources.push(source)
      }
      await runJavaTool('javac', '--release', '8', '-Xlint:-options', '-encoding', 'UTF-8', '-d', output, ...sources)
    }),
  )
  const paths = listFiles(output)
  return Object.fromEntries(await Promise.all(paths.map(async (path) => [path, await readFile(join(output, path))] as const)))
}

/** Signs a jar, like those of old game versions. Java then rejects unsigned classes in its packages. */
export async function signJar(jar: Buffer): Promise<Buffer> {
  return inFolder(async (folder) => {
    const file = join(folder, 'signed.jar')
    await writeFile(file, jar)
    const key = ['-keystore', join(folder, 'keys'), '-storepass', 'password']
    await runJavaTool('keytool', '-genkeypair', '-alias', 'maker', '-keyalg', 'EC', '-dname', 'CN=Maker', ...key)
    await runJavaTool('jarsigner', ...key, file, 'maker')
    return readFile(file)
  })
}

/** Runs a function with an empty folder, which is deleted afterwards. */
export async function inFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'jars-'))
  try {
    return await work(folder)
  } finally {
    await rm(folder, { recursive: true })
  }
}
