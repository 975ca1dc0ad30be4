/*
 * Reads `litemod.json` from a LiteLoader mod and makes sure that the metadata has a version, which
 * the URI needs. Without that file, parsing fails with an error.
 */
import { InternalError } from '#shared/exceptions/AnyError'
import type { LiteloaderModMetadata } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { resolveFileSystem, type FileSystemSource } from '../../formats/fileSystem/openFileSystem.ts'
import { readLooseJson } from './readInside.ts'
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

async function readLiteloaderMod(mod: FileSystemSource | FileSystem): Promise<LiteloaderModMetadata> {
  const files = await resolveFileSystem(mod)
  try {
    if (await files.missingFile('litemod.json'))
      throw new InternalError('IllegalInputType', 'Illegal input type! Expect a jar file contains litemod.json', {}, { mod })
    // Revisions can be text or numbers, so `"12"` becomes 12. Text that does not start with a
    // number becomes NaN, which the fallback below treats as 0.
    const metadata = await readLooseJson(files, 'litemod.json', (name, value) => (name === 'revision' ? Number.parseInt(`${value}`, 10) : value))
    // Without a version, the game version `1.12.2` and revision 3 give `1.12.2:3`.
    return { ...metadata, version: metadata.version || `${metadata.mcversion}:${metadata.revision || 0}` }
  } finally {
    // Closes only what was opened here; a file system that was passed in remains the caller's.
    if (files !== mod) files.close()
  }
}

export const liteloaderModParser: ResourceTypeParser<'liteloader'> = {
  type: 'liteloader',
  domain: 'mods',
  ext: '.litemod',
  parseMetadata: readLiteloaderMod,
  parseIcon: async () => undefined,
  getSuggestedName({ name, mcversion, version, revision }) {
    const parts = [mcversion, version, revision].filter((part) => typeof part === 'string' || typeof part === 'number')
    return [typeof name === 'string' ? name : '', ...parts].join('-')
  },
  getUri: ({ name, version }) => [`liteloader:${name}:${version}`],
}
