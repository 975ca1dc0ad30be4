import { copyFile as copyNow } from 'node:fs/promises'
import pLimit from 'p-limit'

/**
 * Node has four threads for all files of a process, its worker threads included, and a copy keeps one busy to its end. Whoever
 * reads a setting meanwhile needs one, too.
 */
const limit = pLimit(2)

/** Copies a file once it has its turn. @param mode as for Node's own, such as `constants.COPYFILE_EXCL` */
export const copyFile = (from: string, to: string, mode?: number): Promise<void> => limit(() => copyNow(from, to, mode))
