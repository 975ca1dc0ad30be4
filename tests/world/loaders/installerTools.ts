/*
 * Compiles small Java programs, packs them as the libraries that installers refer to, and can run
 * two of them on a game jar. Building comes first, because the run takes its programs from the
 * built set. The run yields the jars that an installation should arrive at, so that their digests
 * can be put into install profiles.
 */
import { execFile } from 'node:child_process'
import { readFile, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { promisify } from 'node:util'
import { BUNDLED_LIBRARY } from '../game/buildGame.ts'
import { compileJava, createJar, inFolder } from '../jars.ts'

/**
 * Most keys are Maven names, which lets other code offer a tool under its own key.
 */
export type InstallerTools = Awaited<ReturnType<typeof buildInstallerTools>>

/** Builds stand-ins for the programs that installers of Forge, NeoForge and OptiFine run, and for the one that starts the patched game. */
export async function buildInstallerTools() {
  const classes = await compileJava(join(import.meta.dirname, 'java'))
  // The names are paths without ".class", and must exist among the compiled classes.
  const pick = (...names: string[]) => Object.fromEntries(names.map((name) => [`${name}.class`, classes[`${name}.class`]!]))
  const program = (name: string) => createJar(pick(`standin/tools/${name}`, 'standin/tools/Step'), `standin.tools.${name}`)
  // Two editions of the same library, each for one of the programs. Real installers have such conflicts too.
  const archive = (edition: string) => createJar({ ...pick('standin/tools/Archive'), 'standin/tools/edition.txt': edition })
  // The last two keys are no Maven names: the shim is named after a loader's version, and the
  // classes for OptiFine are merged into another jar.
  return {
    'org.standin:console:1.0': await program('Console'),
    'org.standin:splitter:1.0': await program('Splitter'),
    'org.standin:renamer:1.0': await program('Renamer'),
    'org.standin:patcher:1.0': await program('Patcher'),
    'org.standin:archive:1.0': await archive('1.0'),
    'org.standin:archive:2.0': await archive('2.0'),
    'org.standin:bootstrap:1.0': await createJar(pick('standin/Bootstrap')),
    shim: await createJar({ ...pick('standin/Bootstrap'), 'shim.list': BUNDLED_LIBRARY }, 'standin.Bootstrap'),
    optifine: pick('optifine/Patcher', 'standin/tools/Step'),
  }
}

/** Runs the installer's programs on the game, and returns the resulting jars. */
export async function runInstallerTools(tools: InstallerTools, game: Buffer, patch: string) {
  return inFolder(async (folder) => {
    const at = (name: string) => join(folder, name)
    // Each call overwrites the same two jars, so calls must be awaited one after another. A
    // program that exits with an error rejects the promise.
    const run = async (program: 'splitter' | 'patcher', edition: '1.0' | '2.0', mainClass: string, ...args: string[]) => {
      await writeFile(at('program.jar'), tools[`org.standin:${program}:1.0`])
      await writeFile(at('archive.jar'), tools[`org.standin:archive:${edition}`])
      const options = ['-cp', [at('program.jar'), at('archive.jar')].join(delimiter), `standin.tools.${mainClass}`]
      await promisify(execFile)('java', [...options, ...args])
    }
    await writeFile(at('game.jar'), game)
    await writeFile(at('patch'), patch)
    await run('splitter', '1.0', 'Splitter', '--input', at('game.jar'), '--slim', at('slim.jar'), '--extra', at('extra.jar'))
    // Needs the slim.jar that the splitter has just written.
    await run('patcher', '2.0', 'Patcher', '--clean', at('slim.jar'), '--apply', at('patch'), '--output', at('patched.jar'))
    const [slim, extra, patched] = await Promise.all(['slim.jar', 'extra.jar', 'patched.jar'].map((name) => readFile(at(name))))
    return { slim: slim!, extra: extra!, patched: patched! }
  })
}
