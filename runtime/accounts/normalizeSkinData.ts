import { fileURLToPath } from 'node:url'
import { AnyError } from '#shared/exceptions/AnyError'
import { getMediaUrl } from '#shared/util/getMediaUrl'
import { fetchPicture } from '../core/media/fetchPicture.ts'
import type { LauncherProtocolHandler } from '../core/protocol/LauncherProtocolHandler.ts'

/**
 * Returns a skin or cape on this machine as its content, and one on the internet as its URL. Refuses files that are no pictures,
 * because they would be uploaded.
 */
export async function normalizeSkinData(address: string, protocol: LauncherProtocolHandler): Promise<Buffer | string> {
  const url = new URL(address.replace(/^image:/, 'file:'))
  if (!['file:', 'http:', 'https:'].includes(url.protocol)) {
    throw new TypeError('Unknown url protocol! Require a file or http/https protocol!')
  }
  const isFile = url.protocol === 'file:'
  if (!isFile && url.host !== 'launcher') return address
  const shown = isFile ? getMediaUrl(fileURLToPath(url)) : address
  const picture = await fetchPicture(protocol, shown)
  if (!picture) throw new AnyError('SkinNotFoundError', `There is no picture at ${address}`)
  return picture
}
