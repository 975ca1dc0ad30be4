import { execFile } from 'node:child_process'
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { inFolder } from '../jars.ts'
import { makeOnce } from '../makeOnce.ts'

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
  const own = ['StandInGame.java', 'Brand.java', 'LanWorld.java'].map((name) => join(import.meta.dirname, name))
  const texts = await Promise.all(own.map((source) => readFile(source, 'utf8')))
  const made = await makeOnce('game', [texts, mainClasses], (made) =>
    inFolder(async (folder) => {
      const sources = [...own]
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
      await pack(join(made, 'game.jar'), join(folder, 'classes'), '--main-class', 'standin.StandInGame')
    }),
  )
  await copy(join(made, 'game.jar'), target)
}

/** A jar with the native library that the stand-in game loads: one of Java's own under another name. */
export async function buildNativesJar(target: string): Promise<void> {
  const made = await makeOnce('natives', [], (made) =>
    inFolder(async (folder) => {
      const { stderr } = await run('java', ['-XshowSettings:properties', '-version'])
      const javaHome = /java\.home = (.*)/.exec(stderr)![1]
      const extension = process.platform === 'darwin' ? 'dylib' : 'so'
      await copyFile(join(javaHome, 'lib', `librmi.${extension}`), join(folder, `libstandin.${extension}`))
      await pack(join(made, 'natives.jar'), folder)
    }),
  )
  await copy(join(made, 'natives.jar'), target)
}

/** Finds the report in the output of the stand-in game. */
export function readGameReport(output: string): GameReport {
  const report = /^Stand-in game: (.*)$/m.exec(output)
  if (!report) throw new Error(`No report of the stand-in game in its output:\n${output}`)
  return JSON.parse(report[1])
}

const pack = (target: string, folder: string, ...options: string[]) =>
  run('jar', ['--create', '--file', target, ...options, '-C', folder, '.'])

async function copy(file: string, target: string) {
  await mkdir(dirname(target), { recursive: true })
  await copyFile(file, target)
}
