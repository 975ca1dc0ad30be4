import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { compileJava, createJar } from '../jars.ts'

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

/** A library that the game's server brings along in its own jar. */
export const BUNDLED_LIBRARY = 'org/standin/bundled/1.0/bundled-1.0.jar'

/**
 * Compiles the stand-in game into a jar, which any Java from version 8 on can run.
 * @param mainClasses the names under which version files start it
 */
export async function buildGameJar(target: string, mainClasses = ['net.minecraft.client.main.Main']): Promise<void> {
  const starters = mainClasses.map((mainClass) => {
    const [, packageName, name] = /^(.*)\.(.*)$/.exec(mainClass)!
    return [`${packageName}/${name}.java`, `package ${packageName}; public class ${name} extends standin.StandInGame {}`]
  })
  const classes = await compileJava(join(import.meta.dirname, 'standin'), Object.fromEntries(starters))
  const bundle = {
    'META-INF/libraries.list': `digest\torg.standin:bundled:1.0\t${BUNDLED_LIBRARY}\n`,
    [`META-INF/libraries/${BUNDLED_LIBRARY}`]: await createJar({}),
  }
  // Servers are started by their jar alone.
  await write(target, await createJar({ ...classes, ...bundle, 'standin/brand.txt': 'Minecraft' }, 'standin.StandInGame'))
}

/** A jar with the native library that the stand-in game loads: one of Java's own under another name. */
export async function buildNativesJar(target: string): Promise<void> {
  const { stderr } = await promisify(execFile)('java', ['-XshowSettings:properties', '-version'])
  const javaHome = /java\.home = (.*)/.exec(stderr)![1]
  const library = ['lib/librmi.so', 'lib/librmi.dylib', 'bin/rmi.dll'].map((path) => join(javaHome, path)).find((path) => existsSync(path))!
  await write(target, await createJar({ [basename(library).replace('rmi', 'standin')]: await readFile(library) }))
}

/** Finds the report in the output of the stand-in game. */
export function readGameReport(output: string): GameReport {
  const report = /^Stand-in game: (.*)$/m.exec(output)
  if (!report) throw new Error(`No report of the stand-in game in its output:\n${output}`)
  return JSON.parse(report[1])
}

async function write(target: string, jar: Buffer) {
  await mkdir(dirname(target), { recursive: true })
  await writeFile(target, jar)
}
