import type { Stats } from 'node:fs'
import { readdir, realpath, stat } from 'node:fs/promises'
import { basename, join, relative, sep } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { Logger } from '../../core/logs/Logger.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { SESSION_LOCK } from '../../instances/saves/SaveFolder.ts'

/** Number of files in each folder that are read at once. Thousands of parallel file operations would block the windows. */
const FILES_AT_ONCE = 16

export type DiscoveredFile = [file: InstanceFile, stats: Stats]

/**
 * Lists the files of a folder at any depth. Skips files that cannot be read, such as the lock of a running world.
 * @param isLeftOut called for each file and folder, with its path relative to `folder`. The path contains "/" on every system
 */
export async function discover(
  folder: string,
  logger: Pick<Logger, 'warn'>,
  isLeftOut: (path: string, stats: Stats) => boolean = () => false,
): Promise<DiscoveredFile[]> {
  const files: DiscoveredFile[] = []

  /** @param parents real paths of all parent folders */
  async function visit(path: string, parents: string[]): Promise<void> {
    if (basename(path) === SESSION_LOCK) return
    const stats = await stat(path).catch(handleOnlyNotFound)
    if (!stats) return
    const name = relative(folder, path).replaceAll(sep, '/')
    if (name && isLeftOut(name, stats)) return
    if (!stats.isDirectory()) return void files.push([{ path: name, size: stats.size, hashes: {} }, stats])

    const real = await realpath(path)
    // A link to one of its parent folders would cause an endless loop.
    if (parents.includes(real)) return
    const names = (await readdir(path).catch(handleOnlyNotFound)) ?? []
    const visitChild = (child: string) =>
      visit(join(path, child), [...parents, real]).catch((cause) =>
        logger.warn(new AnyError('InstanceManifestError', 'Fail to get manifest data for instance file', { cause })),
      )
    for (let start = 0; start < names.length; start += FILES_AT_ONCE) {
      await Promise.all(names.slice(start, start + FILES_AT_ONCE).map(visitChild))
    }
  }

  await visit(folder, [])
  return files
}
