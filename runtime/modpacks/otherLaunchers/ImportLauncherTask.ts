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
import { isContentArchive } from '../../instances/content/isContentFile.ts'
import { SESSION_LOCK } from '../../instances/saves/SaveFolder.ts'
import { PROFILE_LISTS } from './officialLauncher.ts'

type CreateFilledInstance = (options: CreateInstanceOptions, fill: (folder: string) => Promise<void>) => Promise<string>

/** Folders that all instances of another launcher share. They are copied separately. */
const SHARED_FOLDERS = ['libraries', 'assets', 'versions', 'java_versions', 'jre']

/** Matches folders of the official launcher with its own data and sign-ins, and with files that the game creates again. */
const LAUNCHER_FOLDERS = /^(\..*|bin|runtime|launcher.*|webcache.*|EBWebView|PCL|natives.*|instances|logs|crash-reports|downloads|server-resource-packs)$/i
/** Matches the files that are copied from the official launcher's folder. Any other may contain a sign-in. */
const GAME_FILES = /^(options.*\.txt|servers\.dat|hotbar\.nbt)$/

/** Matches entries that are copied even if they are links, as users often link these. Other links may lead anywhere. */
const LINKED = /^(saves|mods|config|resourcepacks|texturepacks|shaderpacks|screenshots|options.*\.txt|servers\.dat)$/
/** Folders whose entries may be links, to files that several instances share, or to worlds on another disk. */
const LINK_FOLDERS = ['mods', 'resourcepacks', 'shaderpacks', 'saves']

/** Folders that instances with a mod loader get from a game folder that several instances share. */
const MOD_FOLDERS = ['mods', 'coremods', ...SETTINGS_FOLDERS]
/** Folders that all instances get from a shared game folder. */
const COMMON_FOLDERS = ['resourcepacks', 'texturepacks', 'shaderpacks']

type Part = [from: string, to: string]

export class ImportLauncherTask extends FileWork<ImportOutcome> {
  /** Imported instances, by the game folder from which they were copied. Others may share this folder. */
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
        // Worlds in the folder of a version are left out here: they are imported as an instance.
        const isOfVersion = (path: string) => folder !== versions || [path, dirname(path)].includes(folder) || /\.(jar|json)$/i.test(path)
        await this.#copy([[folder, place]], getPath(), next, isOfVersion)
      }
      return this.#importGames(next)
    })
    this.total = data.instances.length
  }

  /** Imports one instance after another, as parallel copies would slow down the disk. */
  async #importGames(next: Next): Promise<ImportOutcome> {
    const outcome: ImportOutcome = { games: [], failed: [] }
    for (const instance of this.data.instances) {
      // The name comes from another launcher's file, so it may not be a string.
      const name = String(instance.options.name ?? '').trim() || basename(instance.path)
      try {
        const path = await this.createInstance({ ...instance.options, name }, async (folder) => {
          await this.#fill(instance, folder, next)
          // Throws if the user has cancelled during the last files, so that the instance is not created.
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
    // Whether to copy only the game folder, as `path` contains just files of the other launcher, or the worlds of another game.
    const isAlone = !!gameDirectory && (isInside(path, gameDirectory) || (await hasOwnGame(path)))
    const folders: string[] = []
    for (const folder of new Set(isAlone ? [gameDirectory] : [gameDirectory ?? path, path])) if (await exists(folder)) folders.push(folder)
    const parts = (await Promise.all(folders.map((folder) => this.#listParts(instance, folder, target)))).flat()
    // This launcher's own data may be in the same folder.
    const others = [...otherFolders, this.getPath(), this.getPath('instances')]
    const isWanted = (path: string) => !others.some((folder) => isSamePath(folder, path))
    await this.#copy(parts, target, next, isWanted, (from) => this.#link(instance, from, target))
    // Missing files were skipped, so check that they are not missing because a disk was unplugged.
    for (const folder of folders) await requireFolder(folder)
    // A profile that was never played has no folder yet, but its parent folder has to exist.
    await requireFolder(dirname(path))
  }

  /** Lists the files and folders that an instance gets from a folder. */
  async #listParts(instance: OtherInstance, folder: string, target: string): Promise<Part[]> {
    const isLauncherFolder = (await Promise.all(PROFILE_LISTS.map((name) => exists(join(folder, name))))).includes(true)
    const names: string[] = []
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const { name } = entry
      if (isLeftBehind(name, basename(folder)) || (isLauncherFolder && !(await isOfGame(folder, name)))) continue
      if (entry.isSymbolicLink() && !LINKED.test(name)) continue
      if (folder !== instance.gameDirectory || this.#isShareOf(instance, name)) names.push(name)
    }
    // Copying a folder skips links, so they are listed separately.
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

  /** Whether an instance gets an entry of its game folder. If several share the folder, the first gets what only one can have. */
  #isShareOf(instance: OtherInstance, name: string): boolean {
    const games = listSharing(this.data.instances, instance)
    if (MOD_FOLDERS.includes(name) && games.some(hasModLoader)) return hasModLoader(instance)
    return games[0] === instance || COMMON_FOLDERS.includes(name) || GAME_FILES.test(name)
  }

  /** Links a mod or pack from an instance that was imported from the same folder, to save disk space. */
  async #link({ gameDirectory }: OtherInstance, from: string, target: string): Promise<boolean> {
    const name = gameDirectory ? relative(gameDirectory, from) : ''
    if (!isContentArchive(name.replaceAll(sep, '/'))) return false
    for (const { path } of this.#copies.filter(({ folder }) => folder === gameDirectory)) {
      const to = join(target, name)
      await makeFolder(dirname(to))
      // The link fails if the user has deleted the file there, or if the disk does not support hard links.
      const isLinked = await link(join(path, name), to).then(
        () => true,
        () => false,
      )
      if (isLinked) return true
    }
    return false
  }

  /**
   * Copies the files that `target` lacks.
   * @param isThere returns whether `target` has the file already
   */
  async #copy(parts: Part[], target: string, next: Next, isWanted: (path: string) => boolean, isThere = async (_path: string) => false) {
    const filter = async (path: string) => {
      await next()
      // Windows does not allow to read this file while the other launcher's game is running.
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

/** Whether to skip an entry of a version's folder, as it belongs to the version itself or to a launcher. */
const isLeftBehind = (name: string, folder: string) =>
  SHARED_FOLDERS.includes(name) ||
  ['launcher_', `${folder}-natives`].some((start) => name.startsWith(start)) ||
  ['PCL', `${folder}.json`, `${folder}.jar`].includes(name)
