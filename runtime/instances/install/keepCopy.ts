import { constants } from 'node:fs'
import { copyFile } from '../../files/copyFile.ts'
import { linkWithTimeoutOrCopy } from '../../files/links.ts'
import { isContentFile } from '../content/isContentFile.ts'

/** Whether a file is an archive of a mod or a pack. Games never write into these, but they may into all other files of an instance. */
export const isNeverWrittenTo = (path: string) => isContentFile(path) && /\.(jar|zip|litemod)(\.disabled)?$/i.test(path)

/**
 * Copies a file of this machine. Archives of mods and packs are linked instead, which needs no space on the disk.
 * @param path path in the instance
 */
export function keepCopy(path: string, source: string, place: string): Promise<void> {
  return isNeverWrittenTo(path) ? linkWithTimeoutOrCopy(source, place) : copyFile(source, place, constants.COPYFILE_FICLONE)
}
