import { InternalError } from '#shared/exceptions/AnyError'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'

/** What mods and packs say of themselves is short. A small archive can unpack to more than there is memory. */
const MAX_TEXT_SIZE = 2 * 1024 * 1024
/** Of a jar inside a jar. */
const MAX_NESTED_SIZE = 64 * 1024 * 1024
export const MAX_NESTED_COUNT = 500
/** Of all of them. One that lies there once can be named hundreds of times. */
const MAX_NESTED_TOTAL = 256 * 1024 * 1024

/** Reads a file whose name, and size, whoever made the archive chose. */
export async function readInside(files: FileSystem, name: string, maxSize: number): Promise<Buffer> {
  if (name.split(/[/\\]/).includes('..')) throw new InternalError('PathOutsideError', `"${name}" leads out of ${files.root}`)
  const size = await files.getSize(name)
  if (size > maxSize) throw new InternalError('FileTooLargeError', `${name} is too large to be read: ${size} bytes`)
  return files.readFile(name)
}

/** A text without the mark that some editors put in front of it. */
export async function readText(files: FileSystem, name: string): Promise<string> {
  return (await readInside(files, name, MAX_TEXT_SIZE)).toString('utf8').replace(/^\ufeff/, '')
}

/** People break lines inside of texts and indent them, which JSON does not allow. Between its parts, a blank does as well. */
export async function readLooseJson(files: FileSystem, name: string, revive?: (name: string, value: unknown) => unknown): Promise<any> {
  return JSON.parse((await readText(files, name)).replace(/[\0-\x1f]+/g, ' '), revive)
}

/** A function that reads the jars inside of one jar, one after the other, and fails once they are more than any mod has. */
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
