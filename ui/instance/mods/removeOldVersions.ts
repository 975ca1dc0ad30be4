import type { InstanceModsServiceMethods } from '#shared/services/InstanceContentService'

/**
 * Deletes the old versions of a mod after the new ones have been added. If that fails, such as on Windows while the game has the
 * files open, the new ones are deleted again: a game does not start with two versions of a mod.
 * @param remove replaces the deletion of the old versions, such as by disabling them
 */
export async function removeOldVersions(uninstall: InstanceModsServiceMethods['uninstall'], path: string, old: string[], added: string[], remove = uninstall) {
  try {
    await remove({ path, files: old })
  } catch (error) {
    await uninstall({ path, files: added }).catch(() => {})
    throw error
  }
}
