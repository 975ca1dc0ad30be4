import type { InstanceModsServiceMethods } from '#shared/services/InstanceContentService'

/**
 * Deletes the versions of a mod whose place others have taken. If that fails, the new ones go again: a game does not start
 * with two versions of a mod, and Windows deletes no file that a running game has open.
 * @param remove what is done in place of deleting them, such as switching them off
 */
export async function removeOldVersions(uninstall: InstanceModsServiceMethods['uninstall'], path: string, old: string[], added: string[], remove = uninstall) {
  try {
    await remove({ path, files: old })
  } catch (error) {
    await uninstall({ path, files: added }).catch(() => {})
    throw error
  }
}
