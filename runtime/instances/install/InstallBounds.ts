import { realpath } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isInside } from '../../files/resolveInside.ts'
import { isInstallable } from './isInstallable.ts'

/** Where in the game data the folders of a game may lead by links that the player wanted. */
const LINKED_BY_PLAYERS = ['instances', 'mods', 'resourcepacks', 'saves', 'shaderpacks']

/**
 * Decides what installations may touch in an instance, whoever asks for them. The folders of games have links: those of the
 * player are followed, those of the launcher lead to what all games run, such as their libraries.
 */
export class InstallBounds {
  /** Whether files may be put there, by the paths of folders. */
  readonly #folders = new Map<string, Promise<boolean>>()
  #roots?: Promise<[instance: string, gameData: string]>

  /** @param gameData the folder that all games share */
  constructor(private readonly instancePath: string, private readonly gameData: string) {}

  /** What is left of a list from outside. */
  async filter(files: InstanceFile[]): Promise<InstanceFile[]> {
    // Some archives list folders as if they were files.
    const folders = new Set(files.flatMap(({ path }) => getFolders(path)))
    const isAllowed = await Promise.all(files.map(({ path }) => !folders.has(path) && isInstallable(path) && this.#isOpen(path)))
    return files.filter((_, index) => isAllowed[index])
  }

  #isOpen(path: string): Promise<boolean> {
    const folder = dirname(join(this.instancePath, path))
    const known = this.#folders.get(folder) ?? this.#follow(folder)
    this.#folders.set(folder, known)
    return known
  }

  async #follow(folder: string): Promise<boolean> {
    const [instance, gameData] = await (this.#roots ??= Promise.all([findRealPath(this.instancePath), findRealPath(this.gameData)]))
    const place = await findRealPath(folder)
    if (isInside(instance, place) || !isInside(gameData, place)) return true
    return LINKED_BY_PLAYERS.includes(relative(gameData, place).split(sep)[0]!)
  }
}

/** "a/b/c" lies in "a" and "a/b". */
function getFolders(path: string): string[] {
  const names = path.split('/').slice(0, -1)
  return names.map((_, index) => names.slice(0, index + 1).join('/'))
}

/** Where a folder really lies, or the nearest one above it that exists. */
async function findRealPath(folder: string): Promise<string> {
  try {
    return await realpath(folder)
  } catch (error) {
    if (dirname(folder) === folder) throw error
    return findRealPath(dirname(folder))
  }
}
