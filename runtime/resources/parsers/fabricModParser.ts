/*
 * Reads the metadata of a Fabric mod from `fabric.mod.json` and derives its icon, suggested name
 * and URI. The metadata is a single object if the mod has no list of nested jars, else an array
 * that starts with the outer mod, so the icon, name and URI always come from the outer one through
 * getMod.
 */
import type { FabricModMetadata } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { resolveFileSystem, type FileSystemSource } from '../../formats/fileSystem/openFileSystem.ts'
import { readIconFile } from './readIcon.ts'
import { createNestedReader, MAX_NESTED_COUNT, readLooseJson } from './readInside.ts'
import type { ResourceTypeParser } from './ResourceTypeParser.ts'

async function readFabricMod(source: FileSystemSource | FileSystem): Promise<FabricModMetadata> {
  const files = await resolveFileSystem(source)
  try {
    return await readLooseJson(files, 'fabric.mod.json')
  } finally {
    // A file system that was passed in stays open, as the caller goes on to read nested jars and
    // the icon from it.
    if (files !== source) files.close()
  }
}

const getMod = (metadata: FabricModMetadata | FabricModMetadata[]) => (Array.isArray(metadata) ? metadata[0] : metadata)
const isText = (value: unknown) => typeof value === 'string' && value !== ''

export const fabricModParser: ResourceTypeParser<'fabric'> = {
  type: 'fabric',
  domain: 'mods',
  ext: '.jar',
  async parseMetadata(files) {
    const mod = await readFabricMod(files)
    if (!Array.isArray(mod.jars)) return mod
    // Nested jars are read one by one, since each is held in memory meanwhile.
    const mods = [mod]
    const readNested = createNestedReader()
    for (const { file } of mod.jars.slice(0, MAX_NESTED_COUNT)) {
      // A nested jar that cannot be read is left out and does not fail the outer mod.
      const nested = await readNested(files, file)
        .then(readFabricMod)
        .catch(() => undefined)
      if (nested) mods.push(nested)
    }
    return mods
  },
  parseIcon: (metadata, files) => readIconFile(files, getMod(metadata).icon),
  getSuggestedName(metadata) {
    const { name, id, version } = getMod(metadata)
    // With the id `lib` but neither a name nor a version, this gives `lib-0.0.0`.
    return `${[name, id].find(isText) ?? ''}-${isText(version) ? version : '0.0.0'}`
  },
  getUri(metadata) {
    const { id, version } = getMod(metadata)
    return [`fabric:${id}:${version}`]
  },
}
