import { basename, dirname, join } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { findRealPath } from '../../files/findRealPath.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { isStorable } from '../../files/isStorable.ts'
import { exists } from '../../files/presence.ts'
import { isInside } from '../../files/resolveInside.ts'
import { isInstallable } from './isInstallable.ts'

/** Folders of the game data that all games use. Some players link them to other disks. */
const SHARED = ['assets', 'jre', 'labymod-neo', 'libraries', 'modpacks', 'versions', '.cache', '.fabric', '.mixin.out']

/**
 * Decides which files installations may write. An instance contains links: those of the player are followed. Those of the launcher
 * lead to folders that all games share, such as the libraries, where no installation of one game may write.
 */
export class InstallBounds {
  /** Real paths of folders, by their paths in the instance. Undefined for those in shared folders, where nothing may be written. */
  readonly #places = new Map<string, Promise<string | undefined>>()
  #roots?: Promise<string[]>

  /** @param gameData the game data folder, which all games share */
  constructor(
    private readonly instancePath: string,
    private readonly gameData: string,
  ) {}

  /** Removes the files that may not be written. Of several names that are the same for the disk, the last one counts. */
  async filter(list: InstanceFile[]): Promise<InstanceFile[]> {
    const files = list.filter(({ path }) => isInstallable(path))
    // Every instance has an `instance.json`. If the disk also finds it in capital letters, it ignores the case.
    const ignoresCase = await exists(join(this.instancePath, 'INSTANCE.JSON'))
    const spell = (path: string) => (ignoresCase ? path.toLowerCase() : path)
    const lastNames = new Map(files.map(({ path }) => [spell(path), path]))
    // Some archives list folders as if they were files.
    const folders = new Set([...lastNames.keys()].flatMap(getFolders))
    const hasPlace = (path: string) => isStorable(path) && lastNames.get(spell(path)) === path && !folders.has(spell(path))
    const isAllowed = await Promise.all(files.map(({ path }) => hasPlace(path) && this.#isOpen(dirname(path))))
    return files.filter((_, index) => isAllowed[index])
  }

  async #isOpen(folder: string): Promise<boolean> {
    const [instance, gameData] = await this.#getRoots()
    const place = await this.#getPlace(folder)
    // Files directly in the game data folder belong to the launcher.
    return !!place && (isInside(instance!, place) || !isSamePath(place, gameData!))
  }

  #getPlace(folder: string) {
    const known = this.#places.get(folder) ?? this.#follow(folder)
    this.#places.set(folder, known)
    return known
  }

  /** Real path of a folder in the instance, found part by part, since a link in a shared folder may lead out of it again. */
  async #follow(folder: string): Promise<string | undefined> {
    const [instance, , ...shared] = await this.#getRoots()
    if (folder === '.') return instance
    const parent = await this.#getPlace(dirname(folder))
    if (!parent) return undefined
    const place = await findRealPath(join(parent, basename(folder)))
    // Other launchers keep each game in the folder of its version, which is a shared folder here.
    const isOwn = (root: string) => isInside(root, instance!) && isInside(instance!, place)
    return shared.some((root) => isInside(root, place) && !isOwn(root)) ? undefined : place
  }

  /** Where the instance, the game data and its shared folders really lie. */
  #getRoots() {
    const folders = () => [this.instancePath, this.gameData, ...SHARED.map((name) => join(this.gameData, name))]
    return (this.#roots ??= Promise.all(folders().map(findRealPath)))
  }
}

/** The folders around a file: "a" and "a/b" for "a/b/c". */
function getFolders(path: string): string[] {
  const names = path.split('/').slice(0, -1)
  return names.map((_, index) => names.slice(0, index + 1).join('/'))
}
