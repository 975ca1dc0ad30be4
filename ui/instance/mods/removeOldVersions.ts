import type { InstanceModsServiceMethods } from '#shared/services/InstanceContentService'

/**
 * Deletes the old versions of a mod after the new ones have been added. If that fails, the new ones are deleted again, as a game does not
 * start with two versions of a mod. On Windows, for example, files that a running game has open cannot be deleted.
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
