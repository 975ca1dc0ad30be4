import { join } from 'node:path'
import { assertInside } from '../../files/resolveInside.ts'

export type MinecraftLocation = MinecraftFolder | { root: string } | string

/**
 * Paths in a game folder: the game data folder and the folders of instances have the same layout. Ids, file names and library
 * paths come from downloaded files and from pages, so methods throw if one leads out of its folder.
 */
export class MinecraftFolder {
  /** Path of the folder with all assets, cached because `getAsset` is called thousands of times in a row. */
  #objects?: string

  constructor(readonly root: string) {}

  static from(location: MinecraftLocation): MinecraftFolder {
    if (location instanceof MinecraftFolder) return location
    return new MinecraftFolder(typeof location === 'string' ? location : location.root)
  }

  get mods() {
    return this.getPath('mods')
  }

  get resourcepacks() {
    return this.getPath('resourcepacks')
  }

  get assets() {
    return this.getPath('assets')
  }

  get libraries() {
    return this.getPath('libraries')
  }

  get versions() {
    return this.getPath('versions')
  }

  get logs() {
    return this.getPath('logs')
  }

  get options() {
    return this.getPath('options.txt')
  }

  get launcherProfile() {
    return this.getPath('launcher_profiles.json')
  }

  get lastestLog() {
    return this.getLog('latest.log')
  }

  get saves() {
    return this.getPath('saves')
  }

  get maps() {
    return this.saves
  }

  get screenshots() {
    return this.getPath('screenshots')
  }

  getVersionRoot(id: string) {
    // An empty id would name the folder of all versions.
    if (!id || /^\.+$|[/\\]/.test(id)) throw new TypeError(`"${id}" is not a version id: it has to be the name of one folder`)
    return join(this.versions, id)
  }

  getVersionJson(id: string) {
    return join(this.getVersionRoot(id), `${id}.json`)
  }

  getVersionServerJson(id: string) {
    return join(this.getVersionRoot(id), 'server.json')
  }

  /**
   * Path of the jar of a version of the game.
   * @param type "client" (default) or "server"
   */
  getVersionJar(id: string, type?: string) {
    const root = this.getVersionRoot(id)
    if (type === 'server') return this.getLibraryByPath(`net/minecraft/server/${id}/server-${id}-bundled.jar`)
    return inside(root, !type || type === 'client' ? `${id}.jar` : `${id}-${type}.jar`)
  }

  getVersionAll(id: string) {
    return [this.getVersionRoot(id), this.getVersionJson(id), this.getVersionJar(id)]
  }

  /** Folder into which a version's native files are unpacked. */
  getNativesRoot(id: string) {
    return join(this.getVersionRoot(id), `${id}-natives`)
  }

  /** @param path Maven path of a library */
  getLibraryByPath(path: string) {
    return inside(this.libraries, path)
  }

  getAssetsIndex(name: string) {
    return inside(join(this.assets, 'indexes'), `${name}.json`)
  }

  getAsset(hash: string) {
    this.#objects ??= this.getPath('assets', 'objects')
    return inside(this.#objects, `${hash.slice(0, 2)}/${hash}`)
  }

  getLogConfig(file: string) {
    return inside(join(this.assets, 'log_configs'), file)
  }

  getResourcePack(file: string) {
    return inside(this.resourcepacks, file)
  }

  getMod(file: string) {
    return inside(this.mods, file)
  }

  getLog(file: string) {
    return inside(this.logs, file)
  }

  getMapInfo(name: string) {
    return inside(this.saves, join(name, 'level.dat'))
  }

  getMapIcon(name: string) {
    return inside(this.saves, join(name, 'icon.png'))
  }

  /** Joins parts without a check. They must not come from files or pages. */
  getPath(...parts: string[]) {
    return join(this.root, ...parts)
  }
}

/** Returns paths relative to the game folder instead of absolute ones. */
class RelativeFolder extends MinecraftFolder {
  override get lastestLog() {
    return 'logs/latest.log'
  }

  override getVersionJar(id: string, type?: string) {
    return type === 'server' ? join(this.getVersionRoot(id), `${id}-server.jar`) : super.getVersionJar(id, type)
  }
}

export const MinecraftPath = new RelativeFolder('')

function inside(folder: string, path: string): string {
  assertInside(folder, path)
  return join(folder, path)
}
