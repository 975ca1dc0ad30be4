/*
 * Gets the processors of an install profile done, which are Java programs that produce files of
 * the loader. The Javas from the options are tried in turn, and each attempt takes on what is
 * still waiting. Processors whose outputs are already there, or whose work a handler does, are
 * ticked off first. The rest share one Java process, and run one by one if that fails. The list of
 * waiting processors ties these steps together: a processor leaves it once its work is known to be
 * done, so a later attempt starts where the last one ended.
 */
import { mkdtemp, unlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { SignalTask } from '../../../core/tasks/SignalTask.ts'
import { handleOnlyNotFound } from '../../../files/presence.ts'
import { removeFolder } from '../../../files/removeFolder.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { isFaultOfJava, tryJavas } from '../installerJavas.ts'
import { findMainClass } from '../jarManifest.ts'
import { runJava } from '../runJava.ts'
import { MULTI_JAR_LAUNCHER_CLASS } from './java/multiJarLauncherClass.ts'
import { readMadeDigests } from './installedProfile.ts'
import { checkOutputs, isAlreadyDone, removeOutputs, type ResolvedProcessor } from './processors.ts'

/** Runs the processors of an install profile. After a pause, it continues with the interrupted one. */
export class PostProcessingTask extends SignalTask<void> {
  /**
   * Processors still to be done, in their given order. The list outlives a single attempt, so that
   * neither another Java nor a resumed task repeats finished ones.
   */
  #waiting: ResolvedProcessor[]

  constructor(
    processors: ResolvedProcessor[],
    private readonly folder: MinecraftFolder,
    private readonly options: InstallerOptions,
  ) {
    super()
    this.#waiting = processors
    this.to = processors[0]?.jar
    this.total = processors.length
    this.setName('postProcessing')
  }

  protected override async work(signal: AbortSignal): Promise<void> {
    await tryJavas(this.options.javas ?? [], (java) => this.#run(java, signal))
  }

  async #run(java: string, signal: AbortSignal): Promise<void> {
    const { handler, warn } = this.options
    const known = await readMadeDigests(this.folder)
    // `#finish` assigns a new array instead of changing this one, so the loop skips nothing when a
    // processor is ticked off.
    for (const processor of this.#waiting) {
      // A handler that throws counts as one that declined, and the processor's own program does
      // the work.
      const isDone = (await isAlreadyDone(processor, known)) || (await handler?.(processor, java, signal).catch(() => false))
      if (isDone) this.#finish(processor)
    }
    if (this.#waiting.length === 0) return
    const failure = await this.#runTogether(java, signal)
    if (!failure) return
    // An abort also comes back as a returned failure. Without this line, the processors would be
    // started one by one after it.
    signal.throwIfAborted()
    // Another Java may succeed here, so the error goes up to `tryJavas` instead of causing more
    // attempts with the same Java.
    if (isFaultOfJava(failure)) throw failure
    warn?.('The processors do not run in one Java. They run one by one.', failure)
    for (const processor of this.#waiting) await this.#runAlone(processor, java, signal)
  }

  /** Runs all processors that are left in one Java process, as starting Java takes long. Returns the error if it fails. */
  async #runTogether(java: string, signal: AbortSignal): Promise<unknown> {
    // `onLine` takes processors off the front of this copy, while `#finish` keeps the field up to
    // date.
    const running = [...this.#waiting]
    const programs = await Promise.all(running.map((processor) => this.#getProgram(processor)))
    // Each program becomes one line. The encoding keeps a space or line break inside an argument
    // from splitting it.
    const lines = programs.map((program) => Buffer.from(program.join('\0')).toString('base64'))
    let checked = Promise.resolve()
    const onLine = () => {
      // A line from Java stands for the next processor in order. The checks are chained: once one
      // fails, the later ones are skipped, and their processors stay in the waiting list.
      const processor = running.shift()!
      checked = checked.then(() => this.#check(processor))
      // Marks a rejection as handled while Java is still running. The error itself surfaces at
      // `await checked`.
      checked.catch(() => {})
    }
    await Promise.all(running.map(removeOutputs))
    const classes = await mkdtemp(join(tmpdir(), 'installer-'))
    try {
      await writeFile(join(classes, 'MultiJarLauncher.class'), MULTI_JAR_LAUNCHER_CLASS)
      // Java starts in the folder of the class, as on Windows some folder names cannot be passed in its arguments.
      const args = [...(this.options.javaArguments ?? []), '-cp', '.', 'MultiJarLauncher']
      const input = `${lines.join('\n')}\n\n`
      const failure = await runJava(java, args, { cwd: classes, signal, input, onLine }).then(
        () => undefined,
        (error) => error,
      )
      // The error of a failed check is thrown here and takes precedence over a failure of Java, so
      // no run one by one follows.
      await checked
      return failure
    } finally {
      await removeFolder(classes)
    }
  }

  async #runAlone(processor: ResolvedProcessor, java: string, signal: AbortSignal): Promise<void> {
    const [classPath, mainClass, ...args] = await this.#getProgram(processor)
    const command = [...(this.options.javaArguments ?? []), '-cp', classPath!, mainClass!, ...args]
    await removeOutputs(processor)
    try {
      await runJava(java, command, { signal })
    } catch (error) {
      // Errors with another name, such as an AbortError, pass unchanged. Plain ones are wrapped
      // together with the jar and the command.
      if ((error as Error).name !== 'Error') throw error
      await removeBadParts(processor, error as Error)
      const details = { ...(error as object), jarPath: processor.jar, commands: [java, ...command] }
      throw new AnyError('PostProcessFailedError', (error as Error).message, { cause: error }, details)
    }
    await this.#check(processor)
  }

  /** Returns class path, main class and arguments of a processor. */
  async #getProgram({ jar, classpath, args }: ResolvedProcessor): Promise<string[]> {
    // The processor's own jar is resolved first, but goes to the end of the class path, behind its
    // libraries.
    const [program, ...libraries] = [jar, ...classpath].map((name) => this.folder.getLibraryByPath(LibraryInfo.resolve(name).path))
    return [[...libraries, program].join(delimiter), await findMainClass(program!), ...args]
  }

  async #check(processor: ResolvedProcessor) {
    await checkOutputs(processor)
    this.#finish(processor)
  }

  #finish(processor: ResolvedProcessor) {
    this.#waiting = this.#waiting.filter((other) => other !== processor)
    this.to = this.#waiting[0]?.jar
    // With 5 processors in total and 2 still waiting, the progress is 3.
    this.progress = this.total - this.#waiting.length
    this.update(1)
  }
}

/** The program `jarsplitter` fails on its own incomplete output. Without these files, the next attempt succeeds. */
async function removeBadParts({ jar, args }: ResolvedProcessor, { message }: Error) {
  if (!jar.includes('jarsplitter') || !message.includes('java.util.zip.ZipException: invalid entry size')) return
  // Picks the value behind each of these options: `--slim a.jar --extra b.jar` gives a.jar and
  // b.jar.
  const parts = args.filter((_, index) => ['--slim', '--extra', '--srg'].includes(args[index - 1]!))
  await Promise.all(parts.map((part) => unlink(part).catch(handleOnlyNotFound)))
}
