import { constants } from 'node:fs'
import { copyFile } from '../../files/copyFile.ts'
import { linkWithTimeoutOrCopy } from '../../files/links.ts'
import { isContentFile } from '../content/isContentFile.ts'

/** Archives of mods and packs are only ever replaced as a whole. Into all other files of an instance, games write. */
export const isNeverWrittenTo = (path: string) => isContentFile(path) && /\.(jar|zip|litemod)(\.disabled)?$/i.test(path)

/**
 * Puts a file of this machine to another place, too, where it stays as it is. What nobody writes to takes no space of its own.
 * @param path in the instance
 */
export function keepCopy(path: string, source: string, place: string): Promise<void> {
  return isNeverWrittenTo(path) ? linkWithTimeoutOrCopy(source, place) : copyFile(source, place, constants.COPYFILE_FICLONE)
}
