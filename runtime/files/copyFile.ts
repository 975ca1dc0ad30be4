import { copyFile as copyNow } from 'node:fs/promises'
import pLimit from 'p-limit'

/**
 * Node has four threads for all file operations of a process, including its worker threads. A copy blocks one of them until it
 * is complete, so at most two are used for copies.
 */
const limit = pLimit(2)

/** Copies a file as soon as the limit allows. The mode is that of Node's own function, such as `constants.COPYFILE_EXCL`. */
export const copyFile = (from: string, to: string, mode?: number): Promise<void> => limit(() => copyNow(from, to, mode))
