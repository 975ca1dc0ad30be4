import { resolve } from 'node:path'
import { isInside } from '../../files/resolveInside.ts'

/** What the launcher itself keeps in the folder of an instance. */
const OWN_FILES = ['instance.json', 'instance-lock.json', '.install-profile', '.install-profile-market', '.install-profile-friend', 'unresolved-files.json']

/**
 * Whether a list from outside may put a file there: into the folder of the instance, and not over the launcher's own files.
 * These have other names, too: some disks ignore the case, and Windows ignores dots and blanks at the end.
 */
export function isInstallable(instancePath: string, path: string): boolean {
  const target = resolve(instancePath, path)
  if (target === resolve(instancePath) || !isInside(instancePath, path)) return false
  const name = target.slice(resolve(instancePath).length + 1).toLowerCase()
  return !OWN_FILES.includes(name.replace(/(:.*|[. ]+)$/, ''))
}
