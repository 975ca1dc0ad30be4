import { execFile } from 'node:child_process'
import { copyFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)

/** What the stand-in game tells about its start. */
export interface GameReport {
  arguments: string[]
  /** The system properties of Java. */
  properties: Record<string, string>
  /** "loaded", or why the library of `buildNativesJar` was not. */
  nativeLibrary: string
  /** "Minecraft", or what a mod loader has made of it. */
  brand: string
}

/**
 * Compiles the stand-in game into a jar, which any Java from version 8 on can run.
 * @param mainClasses the names under which version files start it
 */
export async function buildGameJar(target: string, mainClasses = ['net.minecraft.client.main.Main']): Promise<void> {
  await withFolder(async (folder) => {
    const sources = ['StandInGame.java', 'Brand.java', 'LanWorld.java'].map((name) => join(import.meta.dirname, name))
    for (const mainClass of mainClasses) {
      const [, packageName, name] = /^(.*)\.(.*)$/.exec(mainClass)!
      const source = join(folder, packageName, `${name}.java`)
      await mkdir(dirname(source))
      await writeFile(source, `package ${packageName}; public class ${name} extends standin.StandInGame {}`)
      sources.push(source)
    }
    await run('javac', ['--release', '8', '-Xlint:-options', '-encoding', 'UTF-8', '-d', join(folder, 'classes'), ...sources])
    await writeFile(join(folder, 'classes/standin/brand.txt'), 'Minecraft')
    // Servers are started by their jar alone.
    await pack(target, join(folder, 'classes'), '--main-class', 'standin.StandInGame')
  })
}

/** A jar with the native library that the stand-in game loads: one of Java's own under another name. */
export async function buildNativesJar(target: string): Promise<void> {
  await withFolder(async (folder) => {
    const { stderr } = await run('java', ['-XshowSettings:properties', '-version'])
    const javaHome = /java\.home = (.*)/.exec(stderr)![1]
    const extension = process.platform === 'darwin' ? 'dylib' : 'so'
    await copyFile(join(javaHome, 'lib', `librmi.${extension}`), join(folder, `libstandin.${extension}`))
    await pack(target, folder)
  })
}

/** Finds the report in the output of the stand-in game. */
export function readGameReport(output: string): GameReport {
  const report = /^Stand-in game: (.*)$/m.exec(output)
  if (!report) throw new Error(`No report of the stand-in game in its output:\n${output}`)
  return JSON.parse(report[1])
}

async function pack(target: string, folder: string, ...options: string[]) {
  await mkdir(dirname(target), { recursive: true })
  await run('jar', ['--create', '--file', target, ...options, '-C', folder, '.'])
}

async function withFolder(use: (folder: string) => Promise<void>) {
  const folder = await mkdtemp(join(tmpdir(), 'stand-in-game-'))
  try {
    await use(folder)
  } finally {
    await rm(folder, { recursive: true })
  }
}
