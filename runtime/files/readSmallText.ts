import { readFile, stat } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from './presence.ts'

/** Maximum size of a file with settings, in bytes. A small modpack can contain one that unpacks to more than the memory holds. */
const MAX_SIZE = 1024 * 1024

/** Text of a file with settings; undefined if it does not exist. */
export async function readSmallText(path: string): Promise<string | undefined> {
  const stats = await stat(path).catch(handleOnlyNotFound)
  if (stats && stats.size > MAX_SIZE) throw new InternalError('FileTooLargeError', `${path} is too large to be read: ${stats.size} bytes`)
  return stats && readFile(path, 'utf8').catch(handleOnlyNotFound)
}
