import { copyFile as copyNow } from 'node:fs/promises'
import pLimit from 'p-limit'

/** Limits how many files are copied at once: each copy blocks one of Node's four threads for the file operations of a process. */
const limit = pLimit(2)

/** @param mode that of Node's own function, such as `constants.COPYFILE_EXCL` */
export const copyFile = (from: string, to: string, mode?: number): Promise<void> => limit(() => copyNow(from, to, mode))
