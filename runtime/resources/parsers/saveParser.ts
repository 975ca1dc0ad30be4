/*
 * Finds the folder of a world inside an archive, makes it the current one and reads the metadata
 * and icon from there.
 */
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { findLevelRootDirectory } from '../../formats/worlds/findLevelRootDirectory.ts'
import { readSaveMetadata } from '../../formats/worlds/readSaveMetadata.ts'
import { readIconFile } from './readIcon.ts'
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

/**
 * Reads the metadata of a world.
 * @param files file system whose current folder is that of the world
 */
async function readResourceSaveMetadata(files: FileSystem, root: string): Promise<NonNullable<ResourceMetadata['save']>> {
  return { root, ...(await readSaveMetadata(files)) }
}

export const saveParser: ResourceTypeParser<'save'> = {
  type: 'save',
  domain: 'saves',
  ext: '.zip',
  async parseMetadata(files) {
    const root = await findLevelRootDirectory(files)
    if (root === undefined) throw new Error()
    // `readSaveMetadata` gets no path, so the current folder has to be changed before it runs.
    files.cd(root)
    return readResourceSaveMetadata(files, root)
  },
  // The path is relative too: for a world in a subfolder, `parseMetadata` must have run on the
  // same `files` before.
  parseIcon: (_metadata, files) => readIconFile(files, 'icon.png'),
  getSuggestedName: ({ levelName }) => levelName,
  getUri: () => [],
}
