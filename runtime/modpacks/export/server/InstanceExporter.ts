import { createHash } from 'node:crypto'
import { readdir, stat } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import pLimit from 'p-limit'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isOff } from '#shared/instances/switchedMods'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import type { ResolvedServerVersion } from '#shared/versions/ResolvedVersion'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { checksum } from '../../../files/checksum.ts'
import { exists, handleOnlyNotFound, missing } from '../../../files/presence.ts'
import { resolveInside } from '../../../files/resolveInside.ts'
import { findServerJars } from '../../../game/install/forge/serverJars.ts'
import { LaunchService } from '../../../game/launch/LaunchService.ts'
import { MinecraftFolder } from '../../../game/versions/MinecraftFolder.ts'
import { VersionService } from '../../../game/versions/VersionService.ts'
import { parseProperties, setProperties } from '../../../instances/properties.ts'
import { decide, getFileKind, PROGRAM, SERVER_PROPERTIES } from './decide.ts'
import {
  EXPORT_RECORD,
  findWorlds,
  getFileState,
  isChangedThere,
  isUnchanged,
  ON_ITS_WAY,
  parseRecord,
  type ExportRecord,
  type FileState,
} from './earlierExport.ts'
import { createStartScripts } from './startScripts.ts'

/** Number of files that the export checks at once. */
const CONCURRENCY = 64

/** Maximum size of a settings file whose content is compared, in bytes. Larger files are no settings. */
const MAX_SETTINGS = 1024 * 1024

const getTopFolder = (path: string) => path.split('/')[0]!

/** Whether a file is a world's level.dat. It is copied last, as the next export detects a played world by it. */
const isLevel = (path: string) => path.endsWith('/level.dat')

/** Exports a server that runs without the launcher. Subclasses write it to a folder or to another machine. */
export abstract class InstanceExporter {
  /** @param chunk number of bytes written since the last call */
  onProgress: (chunk: number, progress: number, total: number) => void = () => {}

  readonly #folder: MinecraftFolder

  constructor(
    protected readonly app: LauncherApp,
    dataRoot: string,
  ) {
    this.#folder = new MinecraftFolder(dataRoot)
  }

  /** @param to path relative to the server's folder, as in all these methods */
  protected abstract copyFile(from: string, to: string): void
  protected abstract emitFile(path: string, content: string): void
  /** Resolves when all files are written that were requested so far. */
  protected abstract end(): Promise<void>
  /** Returns size and time of a file in the server's folder. Undefined if it does not exist. */
  protected abstract look(path: string): Promise<FileState | undefined>
  protected abstract read(path: string): Promise<Buffer | undefined>
  protected abstract remove(path: string): Promise<void>

  /** Whether a folder of the server is a link, and its content may belong to an instance. */
  protected async isBorrowed(_folder: string): Promise<boolean> {
    return false
  }

  async exportInstance(request: LaunchRequest, files: InstanceFile[]): Promise<void> {
    const [versions, launcher] = await Promise.all([this.app.registry.getOrCreate(VersionService), this.app.registry.getOrCreate(LaunchService)])
    const version = await versions.resolveServerVersion(request.version)
    // Java's path, and a program in front of it, such as a profiler, are only valid on this machine.
    const options = await launcher.generateServerOptions('', { ...request, java: 'java', prependCommand: undefined }, version)

    const chosen = files.map(({ path }) => path)
    const sources = new Map(await Promise.all(chosen.map(async (path) => [path, await findSource(request.gameDirectory, path)] as const)))
    const limit = pLimit(CONCURRENCY)
    const readState = (path: string) => readFileState(path, sources.get(path)!)
    const states = await limit.map(chosen, async (path) => [path, await readState(path)] as const)
    const current: ExportRecord = Object.fromEntries(states.filter(([, state]) => state))
    const paths = chosen.filter((path) => current[path])
    if (version.jar) current[PROGRAM] = getFileState(await stat(this.#folder.getLibraryByPath(version.jar)))
    const earlier = await this.#readRecord()
    const worlds = await findWorlds(earlier, current, (path) => this.#lookInto(path, earlier[path], current[path]))
    const gone = await findGone(request.gameDirectory, earlier, current)
    const decisions = await limit.map([...paths, ...gone], async (path) => {
      const [kind, given, here] = [getFileKind(path, worlds), earlier[path], current[path]]
      // Checks on another machine are slow. So new files are not looked up there, and unchanged ones are not read.
      const known = isUnchanged(here, given) ? [] : [given, here]
      const there = given || kind === 'serverSetting' ? await this.#lookInto(path, ...known) : undefined
      return { path, decision: decide(kind, { given, here, there }) }
    })
    const needed = decisions.filter(({ decision }) => decision === 'give').map(({ path }) => path)
    const old = decisions.filter(({ decision }) => decision === 'remove').map(({ path }) => path)
    const first = needed.filter((path) => !isLevel(path))
    // Before copying, these files are marked in the record, so that the next export recognises them if this one is interrupted.
    this.emitFile(EXPORT_RECORD, JSON.stringify({ ...earlier, ...Object.fromEntries(first.map((path) => [path, ON_ITS_WAY])) }))
    await this.end()

    await this.#copyProgram(request.version, version)
    const copy = (path: string) => this.copyFile(sources.get(path)!, path)
    first.forEach(copy)
    await this.end()
    await limit.map(old, async (path) => (await this.look(path)) && this.remove(path))
    for (const path of needed.filter(isLevel)) {
      // Read again, as the world may have been played since the export began.
      current[path] = await readState(path)
      copy(path)
    }

    const jar = options.serverExectuableJarPath && PROGRAM
    const scripts = createStartScripts({ ...options, javaPath: 'java', serverExectuableJarPath: jar })
    for (const [name, content] of Object.entries(scripts)) this.emitFile(name, content)
    if (options.log) this.emitFile(options.log.name, options.log.content)
    const world = [...worlds.keys()].find((name) => needed.includes(`${name}/level.dat`))
    if (world && !earlier[SERVER_PROPERTIES] && !needed.includes(SERVER_PROPERTIES)) await this.#chooseWorld(world)
    await this.end()
    const given = Object.fromEntries([...needed, PROGRAM].map((path) => [path, current[path]]))
    const record = Object.entries({ ...earlier, ...given }).filter(([path]) => !old.includes(path))
    this.emitFile(EXPORT_RECORD, JSON.stringify(Object.fromEntries(record)))
    await this.end()
  }

  /**
   * Reads which files earlier exports have written. Those in linked folders are ignored, as users link worlds and mods of
   * instances into servers.
   */
  async #readRecord(): Promise<ExportRecord> {
    const entries = Object.entries(parseRecord(await this.read(EXPORT_RECORD)))
    const folders = [...new Set(entries.map(([path]) => getTopFolder(path)))]
    const areBorrowed = await Promise.all(folders.map((folder) => this.isBorrowed(folder)))
    const own = folders.filter((_, index) => !areBorrowed[index])
    return Object.fromEntries(entries.filter(([path]) => own.includes(getTopFolder(path))))
  }

  async #copyProgram(id: string, { libraries, minecraftVersion, jar, arguments: { jvm } }: ResolvedServerVersion) {
    const folder = this.#folder
    const paths = new Set([
      ...libraries.map(({ download }) => download.path),
      relative(folder.libraries, folder.getVersionJar(minecraftVersion, 'server')).replaceAll(sep, '/'),
      ...(await findServerJars(folder, id, jvm)),
    ])
    for (const path of paths) this.copyFile(folder.getLibraryByPath(path), join('libraries', path))
    if (jar) this.copyFile(folder.getLibraryByPath(jar), PROGRAM)
  }

  /** Selects the exported world, if the server's old settings name another one. */
  async #chooseWorld(name: string) {
    const text = String((await this.read(SERVER_PROPERTIES)) ?? '')
    if (!text || (parseProperties(text)['level-name'] || 'world') === name) return
    this.emitFile(SERVER_PROPERTIES, setProperties(text, { 'level-name': name }))
  }

  /**
   * Returns the state of a file in the server's folder. Its time may change without its content, so the digest is added if the
   * size matches one of the known states.
   */
  async #lookInto(path: string, ...known: (FileState | undefined)[]): Promise<FileState | undefined> {
    const state = await this.look(path)
    if (!state || !isChangedThere(state, ...known) || !known.some((each) => each?.digest && each.size === state.size)) return state
    const content = await this.read(path)
    return content && { ...state, digest: createHash('sha1').update(content).digest('hex') }
  }
}

/** State of a file to be exported. Undefined if it was deleted meanwhile, but a missing mod or world is an error. */
async function readFileState(path: string, source: string): Promise<FileState | undefined> {
  const isMod = getFileKind(path) === 'mod'
  const stats = await stat(source).catch((error) => (isMod || isLevel(path) ? Promise.reject(error) : handleOnlyNotFound(error)))
  if (!stats) return undefined
  const state = getFileState(stats)
  return isMod || state.size > MAX_SETTINGS ? state : { ...state, digest: await checksum(source, 'sha1') }
}

/** The path of a mod without its version, which may contain letters, as in "create-0.5.1.f.jar". */
const getProjectName = (path: string) => path.replace(/\d.*/, '')

/** Returns the files of earlier exports that no longer exist in the instance. */
async function findGone(instancePath: string, earlier: ExportRecord, current: ExportRecord): Promise<string[]> {
  // A deleted mod may still be in the folder of the instance's own server, so only the instance's mods count.
  const isGone = async (path: string) => missing(getFileKind(path) === 'mod' ? resolveInside(instancePath, path) : await findSource(instancePath, path))
  // If this export leaves out the new version of a mod, the server keeps the old one: its world would otherwise lose the mod's blocks.
  const present = (await readdir(join(instancePath, 'mods')).catch(() => [])).map((name) => `mods/${name}`).filter((path) => !isOff({ path }))
  const isAwaited = (path: string) => {
    const versions = present.filter((other) => getProjectName(other) === getProjectName(path))
    return getFileKind(path) === 'mod' && versions.length > 0 && versions.every((version) => !current[version])
  }
  // The record comes from the server's folder, so its paths may contain a path traversal.
  const others = Object.keys(earlier).filter((path) => !current[path] && !path.split(/[\\/]/).includes('..'))
  const gone: string[] = []
  for (const path of others) if (!isAwaited(path) && (await isGone(path))) gone.push(path)
  return gone
}

/** Path of a file to be exported. Newer mods, and settings that the server lacks, are in the instance, all others in its server. */
async function findSource(instancePath: string, path: string): Promise<string> {
  const own = resolveInside(join(instancePath, 'server'), path)
  const shared = resolveInside(instancePath, path)
  const kind = getFileKind(path)
  if (kind === 'mod') return (await exists(shared)) ? shared : own
  return kind === 'setting' && (await missing(own)) ? shared : own
}
