import { constants } from 'node:fs'
import { copyFile } from '../../files/copyFile.ts'
import { linkWithTimeoutOrCopy } from '../../files/links.ts'
import { isContentArchive } from '../content/isContentFile.ts'

/**
 * Copies a file of this machine. Archives of mods and packs are linked instead, which needs no space on the disk.
 * @param path path in the instance
 */
export function keepCopy(path: string, source: string, place: string): Promise<void> {
  return isContentArchive(path) ? linkWithTimeoutOrCopy(source, place) : copyFile(source, place, constants.COPYFILE_FICLONE)
}
