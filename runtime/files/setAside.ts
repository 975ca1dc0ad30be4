import { constants } from 'node:fs'
import { chmod, link } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { copyFile } from './copyFile.ts'
import { OWNER_ONLY } from './replaceFile.ts'

/** Tells the user why all settings are back to their defaults, and where the damaged file is kept. */
export class DamagedFileError extends InternalError {
  constructor(
    readonly path: string,
    readonly copy: string,
  ) {
    super('DamagedFileError', `${path} cannot be read. What it held is now in ${copy}.`)
  }
}

/** Copies a damaged file to another name before it is replaced. */
export async function setAside(path: string): Promise<DamagedFileError> {
  const copy = `${path}.damaged-${Date.now()}`
  // A link needs no space on a full disk, but not all disks support links.
  await copyFile(path, copy, constants.COPYFILE_EXCL).catch(() => link(path, copy))
  await chmod(copy, OWNER_ONLY)
  return new DamagedFileError(path, copy)
}
