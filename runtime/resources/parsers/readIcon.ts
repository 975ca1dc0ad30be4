import { countPixels } from '../../core/media/countPixels.ts'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { readInside } from './readInside.ts'

const MAX_ICON_SIZE = 8 * 1024 * 1024
/** Maximum size of an icon, in pixels. Some fill a screen, but dozens of even larger ones would block the page that lists them. */
const MAX_ICON_PIXELS = 4096 * 4096

export async function readIconFile(files: FileSystem, path: unknown): Promise<Uint8Array | undefined> {
  return typeof path === 'string' && path ? readInside(files, path, MAX_ICON_SIZE) : undefined
}

const signatures = [/^\x89PNG\r\n/, /^\xff\xd8\xff/, /^GIF8/, /^RIFF....WEBP/s, /^BM/]

export async function isPicture(bytes: Uint8Array): Promise<boolean> {
  const head = Buffer.from(bytes.subarray(0, 12)).toString('latin1')
  return signatures.some((signature) => signature.test(head)) && (await countPixels(bytes)) <= MAX_ICON_PIXELS
}
