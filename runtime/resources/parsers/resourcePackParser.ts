/*
 * Accepts an archive or folder as a resource pack if its pack.mcmeta has a `pack` object, which
 * becomes the metadata, and takes pack.png as its icon. Both readers accept either an open file
 * system or a source that they open themselves.
 */
import type { ResourcePackMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { resolveFileSystem, type FileSystemSource } from '../../formats/fileSystem/openFileSystem.ts'
import { readIconFile } from './readIcon.ts'
import { readLooseJson } from './readInside.ts'
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

async function readPackMeta(source: FileSystemSource | FileSystem): Promise<ResourcePackMetadata> {
  const files = await resolveFileSystem(source)
  try {
    if (await files.missingFile('pack.mcmeta')) throw new Error('Illegal Resourcepack: Cannot find pack.mcmeta!')
    // Only the `pack` object is returned; other sections of the file are dropped.
    const { pack } = await readLooseJson(files, 'pack.mcmeta')
    if (!pack) throw new Error("Illegal Resourcepack: pack.mcmeta doesn't contain the pack metadata!")
    return pack
  } finally {
    // Whoever opened the file system closes it: one that the caller passed in stays usable for the
    // icon.
    if (files !== source) files.close()
  }
}

async function readIcon(source: FileSystemSource | FileSystem): Promise<Uint8Array | undefined> {
  const files = await resolveFileSystem(source)
  try {
    return await readIconFile(files, 'pack.png')
  } finally {
    if (files !== source) files.close()
  }
}

export const resourcePackParser: ResourceTypeParser<'resourcepack'> = {
  type: 'resourcepack',
  domain: 'resourcepacks',
  ext: '.zip',
  parseMetadata: readPackMeta,
  parseIcon: (_metadata, files) => readIcon(files),
  getSuggestedName: () => '',
  getUri: () => [],
}
