import { copyFile as copyNow } from 'node:fs/promises'
import pLimit from 'p-limit'

/** Limits copies, as each blocks one of the four threads that Node has for all file operations of a process, including its workers. */
const limit = pLimit(2)

/** @param mode that of Node's own function, such as `constants.COPYFILE_EXCL` */
export const copyFile = (from: string, to: string, mode?: number): Promise<void> => limit(() => copyNow(from, to, mode))
