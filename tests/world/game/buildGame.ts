import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { compileJava, createJar } from '../jars.ts'

/** Report that the stand-in game prints about its start. */
export interface GameReport {
  arguments: string[]
  properties: Record<string, string>
  /** "loaded", or the reason why the stand-in game could not load the library of `buildNativesJar`. */
  nativeLibrary: string
  /** Name of the stand-in game: "Minecraft", or the name that a mod loader patched into it. */
  brand: string
}

/** Path of a library that is included in the jar of the stand-in game's server. */
export const BUNDLED_LIBRARY = 'org/standin/bundled/1.0/bundled-1.0.jar'

/**
 * Compiles the stand-in game into a jar for Java 8 and later.
 * @param mainClasses names of the classes with which versions start the game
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
  // The manifest names a main class, as servers are started with `java -jar`.
  await write(target, await createJar({ ...classes, ...bundle, 'standin/brand.txt': 'Minecraft' }, 'standin.StandInGame'))
}

/** Creates a jar with the native library that the stand-in game loads: a renamed library of this machine's Java. */
export async function buildNativesJar(target: string): Promise<void> {
  const { stderr } = await promisify(execFile)('java', ['-XshowSettings:properties', '-version'])
  const javaHome = /java\.home = (.*)/.exec(stderr)![1]
  const library = ['lib/librmi.so', 'lib/librmi.dylib', 'bin/rmi.dll'].map((path) => join(javaHome, path)).find((path) => existsSync(path))!
  await write(target, await createJar({ [basename(library).replace('rmi', 'standin')]: await readFile(library) }))
}

export function readGameReport(output: string): GameReport {
  const report = /^Stand-in game: (.*)$/m.exec(output)
  if (!report) throw new Error(`No report of the stand-in game in its output:\n${output}`)
  return JSON.parse(report[1])
}

async function write(target: string, jar: Buffer) {
  await mkdir(dirname(target), { recursive: true })
  await writeFile(target, jar)
}
