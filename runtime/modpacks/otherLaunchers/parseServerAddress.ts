/*
 * Splits a server address at the colon; a missing, zero or non-numeric port becomes undefined.
 */
import type { GameServerAddress } from '#shared/instances/Instance'

/** Parses "host" or "host:port". */
export function parseServerAddress(address: string | undefined): GameServerAddress | undefined {
  if (!address) return undefined
  const [host = '', port = ''] = address.split(':')
  return { host, port: Number.parseInt(port) || undefined }
}
