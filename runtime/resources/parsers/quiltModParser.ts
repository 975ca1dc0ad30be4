/*
 * Reads a mod's quilt.mod.json, adds the mods found in its nested jars, and derives the icon, the
 * suggested name and the URI from the `quilt_loader` part of the result.
 */
import type { QuiltModMetadata } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { resolveFileSystem, type FileSystemSource } from '../../formats/fileSystem/openFileSystem.ts'
import { readCarriedMods } from './readCarriedMods.ts'
import { readIconFile } from './readIcon.ts'
import { readLooseJson } from './readInside.ts'
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

async function readQuiltMod(source: FileSystemSource | FileSystem): Promise<QuiltModMetadata> {
  const files = await resolveFileSystem(source)
  try {
    return await readLooseJson(files, 'quilt.mod.json')
  } finally {
    // Closes only what was opened here. A file system passed in stays open, because
    // `parseMetadata` goes on to read the nested jars from it.
    if (files !== source) files.close()
  }
}

export const quiltModParser: ResourceTypeParser<'quilt'> = {
  type: 'quilt',
  domain: 'mods',
  ext: '.jar',
  // If quilt.mod.json cannot be read, this rejects before any nested jar is opened.
  parseMetadata: async (files) => ({ ...(await readQuiltMod(files)), ...(await readCarriedMods(files)) }),
  async parseIcon({ quilt_loader }, files) {
    const icon = quilt_loader.metadata?.icon
    // The icon can be a record with the sizes as keys. JavaScript sorts numeric keys, so the last icon is the largest.
    return readIconFile(files, typeof icon === 'object' ? Object.values(icon).at(-1) : icon)
  },
  // `||` also skips an empty name: the id `abc` with version `1.0` gives `abc-1.0`.
  getSuggestedName: ({ quilt_loader }) => `${quilt_loader.metadata?.name || quilt_loader.id}-${quilt_loader.version}`,
  getUri: ({ quilt_loader }) => [`quilt:${quilt_loader.id}:${quilt_loader.version}`],
}
