import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getWorld, listWorld } from './getWorld.ts'

/**
 * Has each world of a friend or a modpack take the place of the one that the player has played as a whole, which goes to the
 * backups as a whole: regions of the one would not fit into the other.
 * @param untouched the paths that shall stay as they are
 */
export async function replaceWorlds(instancePath: string, updates: InstanceFileUpdate[], untouched: string[] = []): Promise<InstanceFileUpdate[]> {
  const paths = new Set(updates.map(({ file }) => file.path))
  const changed = updates.flatMap(({ file, operation }) => (operation.startsWith('backup') ? (getWorld(file.path) ?? []) : []))
  // Whoever only takes single files of a world wants the rest of it to stay.
  const worlds = new Set(changed.filter((world) => paths.has(`${world}/level.dat`)))

  const whole = updates.map((update): InstanceFileUpdate => {
    const { file, operation } = update
    if (operation !== 'keep' || !worlds.has(getWorld(file.path) ?? '')) return update
    // It is the same in both worlds, so each needs one, and nobody need send it.
    const present = pathToFileURL(join(instancePath, file.path)).href
    return { file: { ...file, downloads: [present, ...(file.downloads ?? [])] }, operation: 'backup-add' }
  })
  const present = await Promise.all([...worlds].map((world) => listWorld(instancePath, world)))
  // Some disks ignore the case.
  const listed = new Set([...paths, ...untouched].map((path) => path.toLowerCase()))
  const others = present.flat().filter((path) => !listed.has(path.toLowerCase()))
  return [...whole, ...others.map((path): InstanceFileUpdate => ({ file: { path, hashes: {} }, operation: 'backup-remove' }))]
}
