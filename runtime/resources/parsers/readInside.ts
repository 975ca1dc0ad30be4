import { InternalError } from '#shared/exceptions/AnyError'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'

/** Limit for a text in an archive, in bytes. Metadata is short, but a small archive can unpack to more than fits into memory. */
const MAX_TEXT_SIZE = 2 * 1024 * 1024
/** Maximum size of a jar in a mod's jar, in bytes. */
const MAX_NESTED_SIZE = 64 * 1024 * 1024
export const MAX_NESTED_COUNT = 500
/** Limit for all nested jars of a mod, in bytes. A mod can name the same jar hundreds of times. */
const MAX_NESTED_TOTAL = 256 * 1024 * 1024

/** Reads a file from an archive. Checks its name and size, which may be malicious. */
export async function readInside(files: FileSystem, name: string, maxSize: number): Promise<Buffer> {
  if (name.split(/[/\\]/).includes('..')) throw new InternalError('PathOutsideError', `"${name}" leads out of ${files.root}`)
  const size = await files.getSize(name)
  if (size > maxSize) throw new InternalError('FileTooLargeError', `${name} is too large to be read: ${size} bytes`)
  return files.readFile(name)
}

/** Reads a text from a mod or pack, without its byte order mark. */
export async function readText(files: FileSystem, name: string): Promise<string> {
  return (await readInside(files, name, MAX_TEXT_SIZE)).toString('utf8').replace(/^\ufeff/, '')
}

/** Reads JSON in which texts contain line breaks and tabs: the standard forbids these, but some authors write them. */
export async function readLooseJson(files: FileSystem, name: string, revive?: (name: string, value: unknown) => unknown): Promise<any> {
  return JSON.parse((await readText(files, name)).replace(/[\0-\x1f]+/g, ' '), revive)
}

/** Returns a function that reads the jars in a mod's jar, and rejects when their number or size exceeds the limits. */
export function createNestedReader() {
  let count = 0
  let size = 0
  return async (files: FileSystem, name: string): Promise<Buffer> => {
    if (++count > MAX_NESTED_COUNT || size > MAX_NESTED_TOTAL) throw new InternalError('FileTooLargeError', `${name} is one jar too many`)
    const jar = await readInside(files, name, MAX_NESTED_SIZE)
    size += jar.length
    return jar
  }
}
