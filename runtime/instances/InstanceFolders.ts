import { mkdir } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { PathResolver } from '../core/registry/keys.ts'
import { toFileName } from '../files/fileNames.ts'
import { EEXIST_ERROR, isSystemError, readdirEnsured } from '../files/presence.ts'
import { isInside } from '../files/resolveInside.ts'

/**
 * The launcher's own folder of instances. A folder in it has the first name of its instance for good: the selection,
 * the side bar, shortcuts and running games know the instance by it.
 */
export class InstanceFolders {
  constructor(private readonly getPath: PathResolver) {}

  getPathUnder(...parts: string[]): string {
    return resolve(this.getPath('instances'), ...parts)
  }

  /** Whether the folder is one that the launcher made, and may delete. */
  isUnderManaged(path: string): boolean {
    const root = this.getPathUnder()
    return path !== root && isInside(root, path)
  }

  /** The folders that may hold instances. Those of the system begin with a dot. */
  async list(): Promise<string[]> {
    const names = await readdirEnsured(this.getPathUnder())
    return names.filter((name) => !name.startsWith('.')).map((name) => this.getPathUnder(name))
  }

  /** Makes a folder for a new instance. Nobody else gets it, also when several ask for the same name at once. */
  async create(name: string): Promise<string> {
    await mkdir(this.getPathUnder(), { recursive: true })
    const path = this.getPathUnder(toFolderName(name))
    for (let number = 0; ; number++) {
      const candidate = number ? `${path}${number}` : path
      try {
        await mkdir(candidate)
        return candidate
      } catch (error) {
        if (!isSystemError(error, EEXIST_ERROR)) throw error
      }
    }
  }
}

export function toFolderName(name: string, replacement = '_'): string {
  return toFileName(name, replacement).replace(/^\./, replacement)
}
