import { readFile, stat } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from './presence.ts'

/** Far more than any settings have. A modpack of some kilobytes can bring a file of which the lines alone would fill the memory. */
const MAX_SIZE = 1024 * 1024

/** The text of a file in which a game, a mod or a modpack keeps settings; nothing when there is none. */
export async function readSmallText(path: string): Promise<string | undefined> {
  const stats = await stat(path).catch(handleOnlyNotFound)
  if (stats && stats.size > MAX_SIZE) throw new InternalError('FileTooLargeError', `${path} is too large to be read: ${stats.size} bytes`)
  return stats && readFile(path, 'utf8').catch(handleOnlyNotFound)
}
