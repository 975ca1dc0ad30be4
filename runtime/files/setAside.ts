import { constants } from 'node:fs'
import { chmod, link } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { copyFile } from './copyFile.ts'
import { OWNER_ONLY } from './replaceFile.ts'

/** A stored file holds nothing that can be read. The user may want to mend it, or at least know why all is as at first. */
export class DamagedFileError extends InternalError {
  constructor(
    readonly path: string,
    readonly copy: string,
  ) {
    super('DamagedFileError', `${path} cannot be read. What it held is now in ${copy}.`)
  }
}

/** Keeps what a damaged file holds under another name, before anybody writes a new one. */
export async function setAside(path: string): Promise<DamagedFileError> {
  const copy = `${path}.damaged-${Date.now()}`
  // A link needs no room on a full disk. Not every disk can have them.
  await copyFile(path, copy, constants.COPYFILE_EXCL).catch(() => link(path, copy))
  await chmod(copy, OWNER_ONLY)
  return new DamagedFileError(path, copy)
}
