import { copyPassively } from './copyPassively.ts'
import { isWithoutLinks, linkDirectory } from './links.ts'

/** Links to a folder, or copies it if the disk supports no links. */
export async function linkOrCopyDirectory(src: string, dest: string): Promise<void> {
  try {
    await linkDirectory(src, dest)
  } catch (error) {
    if (!isWithoutLinks(error)) throw error
    await copyPassively(src, dest)
  }
}
