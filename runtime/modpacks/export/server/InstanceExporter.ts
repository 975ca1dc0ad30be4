import { createHash } from 'node:crypto'
import { readdir, stat } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import pLimit from 'p-limit'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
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

/** How many files are looked at at once. */
const CONCURRENCY = 64

/** In bytes. Larger files are no settings, and would take long to read. */
const MAX_SETTINGS = 1024 * 1024

const getTopFolder = (path: string) => path.split('/')[0]!

/** By it, the next export knows whether a world was played, so it must not be there before the rest. */
const isLevel = (path: string) => path.endsWith('/level.dat')

/** Turns an instance into the folder of a server that runs by itself, wherever that folder is. */
export abstract class InstanceExporter {
  /** @param chunk the bytes that have just been written */
  onProgress: (chunk: number, progress: number, total: number) => void = () => {}

  readonly #folder: MinecraftFolder

  constructor(
    protected readonly app: LauncherApp,
    dataRoot: string,
  ) {
    this.#folder = new MinecraftFolder(dataRoot)
  }

  /** @param to the path in the server's folder, as everywhere here */
  protected abstract copyFile(from: string, to: string): void
  protected abstract emitFile(path: string, content: string): void
  /** Completes when everything is there that was asked for until now. */
  protected abstract end(): Promise<void>
  /** How a file is in the server's folder; nothing when there is none. */
  protected abstract look(path: string): Promise<FileState | undefined>
  protected abstract read(path: string): Promise<Buffer | undefined>
  protected abstract remove(path: string): Promise<void>

  /** Whether a folder of the server is a link to what may belong to somebody else. */
  protected async isBorrowed(_folder: string): Promise<boolean> {
    return false
  }

  async exportInstance(request: LaunchRequest, files: InstanceFile[]): Promise<void> {
    const [versions, launcher] = await Promise.all([this.app.registry.getOrCreate(VersionService), this.app.registry.getOrCreate(LaunchService)])
    const version = await versions.resolveServerVersion(request.version)
    // Java and what stands before it, such as a tool for the graphics, are those of this machine.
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
      // On another machine, it would take long to look for thousands of new files, or into those that are to stay.
      const known = isUnchanged(here, given) ? [] : [given, here]
      const there = given || kind === 'serverSetting' ? await this.#lookInto(path, ...known) : undefined
      return { path, decision: decide(kind, { given, here, there }) }
    })
    const needed = decisions.filter(({ decision }) => decision === 'give').map(({ path }) => path)
    const old = decisions.filter(({ decision }) => decision === 'remove').map(({ path }) => path)
    const first = needed.filter((path) => !isLevel(path))
    // An export that ends half-way leaves files as well, which the next one has to know.
    this.emitFile(EXPORT_RECORD, JSON.stringify({ ...earlier, ...Object.fromEntries(first.map((path) => [path, ON_ITS_WAY])) }))
    await this.end()

    await this.#copyProgram(request.version, version)
    const copy = (path: string) => this.copyFile(sources.get(path)!, path)
    first.forEach(copy)
    await this.end()
    await limit.map(old, async (path) => (await this.look(path)) && this.remove(path))
    for (const path of needed.filter(isLevel)) {
      // Somebody may have played here since the export began.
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

  /** What an earlier export has put there, and nothing behind a link: players lead a server to the worlds and mods of their games. */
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

  /** Under the settings that it had before, the server may run a world of another name than the one that it gets. */
  async #chooseWorld(name: string) {
    const text = String((await this.read(SERVER_PROPERTIES)) ?? '')
    if (!text || (parseProperties(text)['level-name'] || 'world') === name) return
    this.emitFile(SERVER_PROPERTIES, setProperties(text, { 'level-name': name }))
  }

  /**
   * How a file is there. Copies have other times, and programs write their settings anew with every start, as they were: then
   * only the content tells whether it is one of those that are known.
   */
  async #lookInto(path: string, ...known: (FileState | undefined)[]): Promise<FileState | undefined> {
    const state = await this.look(path)
    if (!state || !isChangedThere(state, ...known) || !known.some((each) => each?.digest && each.size === state.size)) return state
    const content = await this.read(path)
    return content && { ...state, digest: createHash('sha1').update(content).digest('hex') }
  }
}

/** Gives nothing when the file has gone since it was chosen, as some of a running server do. Nobody wants to miss a mod or a world. */
async function readFileState(path: string, source: string): Promise<FileState | undefined> {
  const isMod = getFileKind(path) === 'mod'
  const stats = await stat(source).catch((error) => (isMod || isLevel(path) ? Promise.reject(error) : handleOnlyNotFound(error)))
  if (!stats) return undefined
  const state = getFileState(stats)
  return isMod || state.size > MAX_SETTINGS ? state : { ...state, digest: await checksum(source, 'sha1') }
}

/** What an earlier export has put there and is no more in the game. */
async function findGone(instancePath: string, earlier: ExportRecord, current: ExportRecord): Promise<string[]> {
  // The server of the game may still have a mod that the game itself has no more.
  const isGone = async (path: string) => missing(getFileKind(path) === 'mod' ? resolveInside(instancePath, path) : await findSource(instancePath, path))
  // The server keeps the old version of a mod until it gets the new one: its world would lose the blocks of a missing mod.
  const notExported = (await readdir(join(instancePath, 'mods')).catch(() => [])).map((name) => `mods/${name}`).filter((path) => !current[path])
  const identify = (path: string) => identifyMod({ path, hashes: {} })
  const isAwaited = (path: string) => getFileKind(path) === 'mod' && notExported.some((other) => isSameMod(identify(other), identify(path)))
  // The record comes from outside.
  const others = Object.keys(earlier).filter((path) => !current[path] && !path.split(/[\\/]/).includes('..'))
  const gone: string[] = []
  for (const path of others) if (!isAwaited(path) && (await isGone(path))) gone.push(path)
  return gone
}

/** A mod may have come to the game since the server's last start, and one that never ran here has no settings of its own. */
async function findSource(instancePath: string, path: string): Promise<string> {
  const own = resolveInside(join(instancePath, 'server'), path)
  const shared = resolveInside(instancePath, path)
  const kind = getFileKind(path)
  if (kind === 'mod') return (await exists(shared)) ? shared : own
  return kind === 'setting' && (await missing(own)) ? shared : own
}
