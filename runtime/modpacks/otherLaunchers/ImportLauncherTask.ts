import { link, readdir } from 'node:fs/promises'
import { basename, dirname, join, relative, sep } from 'node:path'
import { listSharing } from '#shared/instances/sharedFolder'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import type { ImportOutcome, OtherInstance, OtherLauncherData } from '#shared/services/InstanceIOService'
import type { CreateInstanceOptions } from '#shared/services/InstanceService'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import type { PathResolver } from '../../core/registry/keys.ts'
import { FileWork, type Next } from '../../core/tasks/FileWork.ts'
import { copyPassively, listMissing, type MissingFile } from '../../files/copyPassively.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { makeFolder, requireFolder } from '../../files/makeFolder.ts'
import { exists, isDirectory } from '../../files/presence.ts'
import { requireRoom } from '../../files/requireRoom.ts'
import { isInside } from '../../files/resolveInside.ts'
import { hasOwnGame } from '../../game/versions/hasOwnGame.ts'
import { isNeverWrittenTo } from '../../instances/install/keepCopy.ts'
import { SESSION_LOCK } from '../../instances/saves/SaveFolder.ts'
import { PROFILE_LISTS } from './officialLauncher.ts'

type CreateFilledInstance = (options: CreateInstanceOptions, fill: (folder: string) => Promise<void>) => Promise<string>

/** What games share is copied on its own. */
const SHARED_FOLDERS = ['libraries', 'assets', 'versions', 'java_versions', 'jre']

/** In the folder of the game's own launcher: what belongs to the launcher, with its sign-ins, and what the game fetches or writes anew. */
const LAUNCHER_FOLDERS = /^(\..*|bin|runtime|launcher.*|webcache.*|EBWebView|PCL|natives.*|instances|logs|crash-reports|downloads|server-resource-packs)$/i
/** Any other file there may hold a sign-in. */
const GAME_FILES = /^(options.*\.txt|servers\.dat|hotbar\.nbt)$/

/** What players link to where there is room, or to what all their games have. Other links may lead anywhere. */
const LINKED = /^(saves|mods|config|resourcepacks|texturepacks|shaderpacks|screenshots|options.*\.txt|servers\.dat)$/
/** What lies in these may be links to files that several games share, or to worlds on another disk. */
const LINK_FOLDERS = ['mods', 'resourcepacks', 'shaderpacks', 'saves']

/** Of a folder that games have together, those with a mod loader get these. */
const MOD_FOLDERS = ['mods', 'coremods', ...SETTINGS_FOLDERS]
/** These suit all games that have the folder together. */
const COMMON_FOLDERS = ['resourcepacks', 'texturepacks', 'shaderpacks']

/** What to copy, and where to. */
type Part = [from: string, to: string]

/** Copies the games of another launcher. */
export class ImportLauncherTask extends FileWork<ImportOutcome> {
  /** The new games that have come out of a folder which others get their part of, too. */
  readonly #copies: { folder: string; path: string }[] = []

  constructor(
    private readonly data: OtherLauncherData,
    private readonly getPath: PathResolver,
    private readonly createInstance: CreateFilledInstance,
    private readonly logger: Logger,
  ) {
    const { assets, libraries, versions, jre } = data.folder
    const shared = Object.entries({ assets, libraries, versions, jre }).flatMap(([name, folder]) => (folder ? [{ folder, place: getPath(name) }] : []))
    const reads = data.instances.flatMap(({ path, gameDirectory }) => [path, gameDirectory ?? path])
    super('setting.migrateFromOther', {}, { reads, adds: shared.map(({ place }) => place) }, async (next) => {
      for (const { folder, place } of shared) {
        // The folder of a version may hold a whole game with its worlds, which comes on its own.
        const isOfVersion = (path: string) => folder !== versions || [path, dirname(path)].includes(folder) || /\.(jar|json)$/i.test(path)
        await this.#copy([[folder, place]], getPath(), next, isOfVersion)
      }
      return this.#importGames(next)
    })
    this.total = data.instances.length
  }

  /** One after the other: together they would only fight for the disk. */
  async #importGames(next: Next): Promise<ImportOutcome> {
    const outcome: ImportOutcome = { games: [], failed: [] }
    for (const instance of this.data.instances) {
      // Another launcher has written it: it may be no text.
      const name = String(instance.options.name ?? '').trim() || basename(instance.path)
      try {
        const path = await this.createInstance({ ...instance.options, name }, async (folder) => {
          await this.#fill(instance, folder, next)
          // Who cancels while the last files are on their way wants the game as little.
          await next()
        })
        outcome.games.push(path)
        if (instance.gameDirectory) this.#copies.push({ folder: instance.gameDirectory, path })
      } catch (error) {
        await next()
        this.logger.warn(`Fail to import ${instance.path}`, error)
        outcome.failed.push({ name, reason: await getSerializedError(error) })
      }
      this.progress++
      this.update(0)
    }
    return outcome
  }

  async #fill(instance: OtherInstance, target: string, next: Next) {
    const { path, gameDirectory, otherFolders = [] } = instance
    // Where the game's folder lies inside, all else around it belongs to the launcher. And two worlds of one name would become one.
    const isAlone = !!gameDirectory && (isInside(path, gameDirectory) || (await hasOwnGame(path)))
    const folders: string[] = []
    for (const folder of new Set(isAlone ? [gameDirectory] : [gameDirectory ?? path, path])) if (await exists(folder)) folders.push(folder)
    const parts = (await Promise.all(folders.map((folder) => this.#listParts(instance, folder, target)))).flat()
    // The games of this launcher may lie in the folder, too.
    const others = [...otherFolders, this.getPath(), this.getPath('instances')]
    const isWanted = (path: string) => !others.some((folder) => isSamePath(folder, path))
    await this.#copy(parts, target, next, isWanted, (from) => this.#link(instance, from, target))
    // What is not there is left out. That must not be because its disk has been pulled out.
    for (const folder of folders) await requireFolder(folder)
    // A profile that was never played has no folder yet, but lies among others.
    await requireFolder(dirname(path))
  }

  /** What the game gets of a folder. */
  async #listParts(instance: OtherInstance, folder: string, target: string): Promise<Part[]> {
    const isLauncherFolder = (await Promise.all(PROFILE_LISTS.map((name) => exists(join(folder, name))))).includes(true)
    const names: string[] = []
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const { name } = entry
      if (isLeftBehind(name, basename(folder)) || (isLauncherFolder && !(await isOfGame(folder, name)))) continue
      if (entry.isSymbolicLink() && !LINKED.test(name)) continue
      if (folder !== instance.gameDirectory || this.#isShareOf(instance, name)) names.push(name)
    }
    // The copy of a folder leaves out what is a link.
    for (const name of names.filter((name) => LINK_FOLDERS.includes(name))) {
      const parent = join(folder, name)
      for (const entry of (await isDirectory(parent)) ? await readdir(parent, { withFileTypes: true }) : []) {
        const path = join(parent, entry.name)
        const isWanted = async () => (name === 'saves' ? exists(join(path, 'level.dat')) : !(await isDirectory(path)))
        if (entry.isSymbolicLink() && (await isWanted())) names.push(join(name, entry.name))
      }
    }
    return names.map((name) => [join(folder, name), join(target, name)])
  }

  /** Whether a game gets this of the folder that it may have together with others. What only one of them can have goes to the first. */
  #isShareOf(instance: OtherInstance, name: string): boolean {
    const games = listSharing(this.data.instances, instance)
    if (MOD_FOLDERS.includes(name) && games.some(hasModLoader)) return hasModLoader(instance)
    return games[0] === instance || COMMON_FOLDERS.includes(name) || GAME_FILES.test(name)
  }

  /** Gives the game the mod or pack that an earlier one has got from the same folder, so that it takes no more room. */
  async #link({ gameDirectory }: OtherInstance, from: string, target: string): Promise<boolean> {
    const name = gameDirectory ? relative(gameDirectory, from) : ''
    if (!isNeverWrittenTo(name.replaceAll(sep, '/'))) return false
    for (const { path } of this.#copies.filter(({ folder }) => folder === gameDirectory)) {
      const to = join(target, name)
      await makeFolder(dirname(to))
      // The player may have taken it out there, and not every disk can have links.
      const isLinked = await link(join(path, name), to).then(
        () => true,
        () => false,
      )
      if (isLinked) return true
    }
    return false
  }

  /** @param isThere tells of a file that the target need not get any more */
  async #copy(parts: Part[], target: string, next: Next, isWanted: (path: string) => boolean, isThere = async (_path: string) => false) {
    const filter = async (path: string) => {
      await next()
      // Windows lets nobody read it while the other launcher's game runs.
      return basename(path) !== SESSION_LOCK && isWanted(path)
    }
    const missing: MissingFile[][] = []
    for (const [from, to] of parts) missing.push(await listMissing(from, to, async (path) => (await filter(path)) && !(await isThere(path))))
    await requireRoom(missing.flat(), target)
    for (const [from, to] of parts) await copyPassively(from, to, filter)
  }
}

const hasModLoader = ({ options: { runtime = {} } }: OtherInstance) =>
  !!(runtime.forge || runtime.neoForged || runtime.fabricLoader || runtime.quiltLoader || runtime.liteloader)

const isOfGame = async (folder: string, name: string) => ((await isDirectory(join(folder, name))) ? !LAUNCHER_FOLDERS.test(name) : GAME_FILES.test(name))

/** The folder of a version also holds the version, and what launchers keep beside it. */
const isLeftBehind = (name: string, folder: string) =>
  SHARED_FOLDERS.includes(name) ||
  ['launcher_', `${folder}-natives`].some((start) => name.startsWith(start)) ||
  ['PCL', `${folder}.json`, `${folder}.jar`].includes(name)
