import { execFile } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { getGlobalDispatcher } from 'undici'
import { PostProcessingTask } from '#runtime/game/install/forge/PostProcessingTask'
import type { ResolvedProcessor } from '#runtime/game/install/forge/processors'
import { findMainClass } from '#runtime/game/install/jarManifest'
import { LibraryInfo } from '#runtime/game/versions/libraries'
import { MinecraftFolder } from '#runtime/game/versions/MinecraftFolder'
import { inFolder } from '../world/jars.ts'
import { buildGameJar } from '../world/game/buildGame.ts'
import { buildInstallerTools } from '../world/loaders/installerTools.ts'
import { compare, type Measurement } from './Benchmark.ts'

const ROUNDS = 7

/** Compares running an installer's programs in one Java process with starting Java for each of them. */
export default () =>
  inFolder(async (root): Promise<Measurement[]> => {
    const folder = new MinecraftFolder(root)
    const getPath = (name: string) => folder.getLibraryByPath(LibraryInfo.resolve(name).path)
    const tools = await buildInstallerTools()
    // `runByHand` finds the jars again through `getPath`, so they have to be written under these
    // library paths first.
    for (const name of ['org.standin:splitter:1.0', 'org.standin:patcher:1.0', 'org.standin:archive:1.0', 'org.standin:archive:2.0'] as const) {
      await mkdir(dirname(getPath(name)), { recursive: true })
      await writeFile(getPath(name), tools[name])
    }
    const [game, slim, extra] = ['game.jar', 'slim.jar', 'extra.jar'].map((name) => join(root, name))
    await buildGameJar(game!)

    // The splitter and the patcher name different versions of this library, so one class path
    // shared by all the programs would not match what each asks for.
    const archive = 'org.standin:archive:'
    const split = { jar: 'org.standin:splitter:1.0', classpath: [`${archive}1.0`], args: ['--input', game!, '--slim', slim!, '--extra', extra!] }
    // Only the output path depends on the index, so the four patch runs do not overwrite each
    // other's jar.
    const patch = (index: number) => ({
      jar: 'org.standin:patcher:1.0',
      classpath: [`${archive}2.0`],
      args: ['--clean', slim!, '--apply', game!, '--output', join(root, `patched-${index}.jar`)],
    })
    // `split` has to come first: the patch runs are given the path of slim.jar, which `split` is
    // told to write.
    const processors: ResolvedProcessor[] = [split, patch(1), patch(2), patch(3), patch(4)].map((processor) => ({ ...processor, outputs: {} }))

    async function runByHand() {
      for (const { jar, classpath, args } of processors) {
        const classPath = [jar, ...classpath].map(getPath).join(delimiter)
        // Java ignores `-cp` when started with `-jar`, so the main class is looked up in the
        // program's jar and named here. Awaiting inside the loop keeps the processes strictly one
        // after another.
        await promisify(execFile)('java', ['-cp', classPath, await findMainClass(getPath(jar)), ...args])
      }
    }
    const times = { ours: [] as number[], byHand: [] as number[] }
    // If the work fails, no time is recorded and the error ends the benchmark.
    const measure = async (list: number[], work: () => Promise<unknown>) => {
      const begin = performance.now()
      await work()
      list.push(performance.now() - begin)
    }
    for (let round = 0; round < ROUNDS; round++) {
      await measure(times.byHand, runByHand)
      await measure(times.ours, () => new PostProcessingTask(processors, folder, { javas: ['java'], fetch, dispatcher: getGlobalDispatcher() }).startAndWait())
    }
    return [compare('running five programs of an installer', times.ours, 'java, one after another', times.byHand, 0.7)]
  })
