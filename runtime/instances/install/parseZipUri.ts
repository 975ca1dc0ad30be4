import { decodePercents } from '#shared/util/decodePercents'

/** A file in an archive that is known by its path or by its digest. */
interface ZipPlace {
  path?: string
  sha1?: string
  entry: string
}

/**
 * Reads where in an archive a file lies: "zip:///", the archive's path and "?entry=" with the name in it; or "zip://", the
 * archive's SHA-1 and "/" with the name. Some programs write these without escaping special characters.
 */
export function parseZipUri(uri: string): ZipPlace | undefined {
  const byPath = /^zip:\/\/\/(.*)\?entry=([^?]*)$/.exec(uri)
  if (byPath) return { path: decodePercents(byPath[1]!), entry: decodePercents(byPath[2]!) }
  const byHash = /^zip:\/\/([^/]+)\/(.+)$/.exec(uri)
  return byHash ? { sha1: byHash[1], entry: decodePercents(byHash[2]!) } : undefined
}
