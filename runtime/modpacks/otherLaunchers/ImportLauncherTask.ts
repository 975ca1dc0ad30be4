import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { FailedImport, OtherInstance, OtherLauncherData } from '#shared/services/InstanceIOService'
import type { CreateInstanceOptions } from '#shared/services/InstanceService'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import type { PathResolver } from '../../core/registry/keys.ts'
import { FileWork, type Next } from '../../core/tasks/FileWork.ts'
import { copyPassively } from '../../files/copyPassively.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { requireFolder } from '../../files/makeFolder.ts'
import { exists, isDirectory, readdirIfPresent } from '../../files/presence.ts'
import { isInside } from '../../files/resolveInside.ts'
import { hasOwnGame } from '../../game/versions/hasOwnGame.ts'
import { SESSION_LOCK } from '../../instances/saves/SaveFolder.ts'
import { PROFILE_LISTS } from './officialLauncher.ts'

type CreateFilledInstance = (options: CreateInstanceOptions, fill: (folder: string) => Promise<void>) => Promise<string>

/** What games share is copied on its own. */
const SHARED_FOLDERS = ['libraries', 'assets', 'versions', 'java_versions', 'jre']

/** In the folder of the game's own launcher: what belongs to the launcher, with its sign-ins, and what the game fetches or writes anew. */
const LAUNCHER_FOLDERS = /^(\..*|bin|runtime|launcher.*|webcache.*|EBWebView|PCL|natives.*|logs|crash-reports|downloads|server-resource-packs)$/i
/** Any other file there may hold a sign-in. */
const GAME_FILES = /^(options.*\.txt|servers\.dat|hotbar\.nbt)$/

/** What players link to where there is room, or to what all their games have. Other links may lead anywhere. */
const LINKED = /^(saves|mods|config|resourcepacks|texturepacks|shaderpacks|screenshots|options.*\.txt|servers\.dat)$/
/** What lies in these may be links to files that several games share, which the copy of a folder leaves out. */
const PACK_FOLDERS = ['mods', 'resourcepacks', 'shaderpacks']

/** Copies the games of another launcher. Answers with those that could not be copied. */
export class ImportLauncherTask extends FileWork<FailedImport[]> {
  constructor(
    private readonly data: OtherLauncherData,
    getPath: PathResolver,
    private readonly createInstance: CreateFilledInstance,
    private readonly logger: Logger,
  ) {
    const { assets, libraries, versions, jre } = data.folder
    const shared = Object.entries({ assets, libraries, versions, jre }).flatMap(([name, folder]) => (folder ? [{ folder, place: getPath(name) }] : []))
    const reads = data.instances.flatMap(({ path, gameDirectory }) => [path, gameDirectory ?? path])
    super('setting.migrateFromOther', {}, { reads, adds: shared.map(({ place }) => place) }, async (next) => {
      for (const { folder, place } of shared) {
        // The folder of a version may hold a whole game with its worlds, which comes on its own.
        const isOfVersion = (path: string) => [path, dirname(path)].includes(folder) || /\.(jar|json)$/i.test(path)
        await this.#copy(folder, place, next, folder === versions ? isOfVersion : undefined)
      }
      return this.#importGames(next)
    })
    this.total = data.instances.length
  }

  /** One after the other: together they would only fight for the disk. */
  async #importGames(next: Next): Promise<FailedImport[]> {
    const failed: FailedImport[] = []
    for (const instance of this.data.instances) {
      // Another launcher has written it: it may be no text.
      const name = String(instance.options.name ?? '').trim() || basename(instance.path)
      try {
        await this.createInstance({ ...instance.options, name }, async (folder) => {
          await this.#fill(instance, folder, next)
          // Who cancels while the last files are on their way wants the game as little.
          await next()
        })
      } catch (error) {
        await next()
        this.logger.warn(`Fail to import ${instance.path}`, error)
        failed.push({ name, reason: await getSerializedError(error) })
      }
      this.progress++
      this.update(0)
    }
    return failed
  }

  async #fill(instance: OtherInstance, target: string, next: Next) {
    const { path, gameDirectory } = instance
    const isWanted = (folder: string) => !this.#isOfOther(folder, instance)
    // Where the game's folder lies inside, all else around it belongs to the launcher. And two worlds of one name would become one.
    const isAlone = !!gameDirectory && (isInside(path, gameDirectory) || (await hasOwnGame(path)))
    const folders = isAlone ? [gameDirectory] : [gameDirectory ?? '', path]
    for (const folder of folders) {
      if (!folder || !isWanted(folder) || !(await exists(folder))) continue
      const isLauncherFolder = (await Promise.all(PROFILE_LISTS.map((name) => exists(join(folder, name))))).includes(true)
      for (const entry of await readdir(folder, { withFileTypes: true })) {
        const { name } = entry
        if (isLeftBehind(name, basename(folder)) || (isLauncherFolder && !(await isOfGame(folder, name)))) continue
        if (entry.isSymbolicLink() && !LINKED.test(name)) continue
        await this.#copy(join(folder, name), join(target, name), next, isWanted)
      }
      for (const name of PACK_FOLDERS) {
        for (const pack of await readdirIfPresent(join(folder, name))) {
          const path = join(folder, name, pack)
          if (!(await isDirectory(path))) await this.#copy(path, join(target, name, pack), next)
        }
      }
      // The copy of a folder also leaves out the worlds that are links.
      const saves = join(folder, 'saves')
      for (const entry of (await isDirectory(saves)) ? await readdir(saves, { withFileTypes: true }) : []) {
        const world = join(saves, entry.name)
        if (entry.isSymbolicLink() && (await exists(join(world, 'level.dat')))) await this.#copy(world, join(target, 'saves', entry.name), next)
      }
      // What is not there is left out. That must not be because its disk has been pulled out.
      await requireFolder(folder)
    }
    // A profile that was never played has no folder yet, but lies among others.
    await requireFolder(dirname(path))
  }

  /** Whether a folder comes along with another game. Of those that share one, the first gets it: it was played last. */
  #isOfOther(folder: string, instance: OtherInstance): boolean {
    const owner = this.data.instances.find(({ gameDirectory }) => gameDirectory && isSamePath(gameDirectory, folder))
    return !!owner && owner !== instance
  }

  #copy(from: string, to: string, next: Next, isWanted = (_path: string) => true) {
    return copyPassively(from, to, async (path) => {
      await next()
      // Windows lets nobody read it while the other launcher's game runs.
      return basename(path) !== SESSION_LOCK && isWanted(path)
    })
  }
}

const isOfGame = async (folder: string, name: string) =>
  (await isDirectory(join(folder, name))) ? !LAUNCHER_FOLDERS.test(name) : GAME_FILES.test(name)

/** The folder of a version also holds the version, and what launchers keep beside it. */
const isLeftBehind = (name: string, folder: string) =>
  SHARED_FOLDERS.includes(name) ||
  ['launcher_', `${folder}-natives`].some((start) => name.startsWith(start)) ||
  ['PCL', `${folder}.json`, `${folder}.jar`].includes(name)
