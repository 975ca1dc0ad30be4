import { buffer } from 'node:stream/consumers'
import type { LauncherProtocolHandler } from '../protocol/LauncherProtocolHandler.ts'

/** The picture at an address by which pages show it; nothing when there is none. */
export async function fetchPicture(protocol: LauncherProtocolHandler, url: string): Promise<Buffer | undefined> {
  const { status, body } = await protocol.handle({ url })
  if (status !== 200 || !body) return undefined
  return typeof body === 'string' || body instanceof Uint8Array ? Buffer.from(body) : buffer(body)
}
