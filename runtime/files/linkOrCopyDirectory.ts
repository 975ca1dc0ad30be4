import { copyPassively } from './copyPassively.ts'
import { isWithoutLinks, linkDirectory } from './links.ts'

/** Makes `dest` lead to the folder `src`, or a copy of it where the disk cannot have links. */
export async function linkOrCopyDirectory(src: string, dest: string): Promise<void> {
  try {
    await linkDirectory(src, dest)
  } catch (error) {
    if (!isWithoutLinks(error)) throw error
    await copyPassively(src, dest)
  }
}
