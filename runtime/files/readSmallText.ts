import { readFile, stat } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from './presence.ts'

/** Maximum size, in bytes. Settings need far less, but a small modpack can contain a file whose lines would fill the memory. */
const MAX_SIZE = 1024 * 1024

/** Text of a file with settings; undefined if it does not exist. */
export async function readSmallText(path: string): Promise<string | undefined> {
  const stats = await stat(path).catch(handleOnlyNotFound)
  if (stats && stats.size > MAX_SIZE) throw new InternalError('FileTooLargeError', `${path} is too large to be read: ${stats.size} bytes`)
  return stats && readFile(path, 'utf8').catch(handleOnlyNotFound)
}
