import type { ManifestMetadata } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { readLooseJson, readText } from '../readInside.ts'

const PATH = 'META-INF/MANIFEST.MF'

/**
 * Reads a jar's manifest. Mods that change the game's code at its start have their metadata there.
 * @param manifest is filled with all entries
 * @returns nothing if there is no manifest
 */
export async function readForgeModManifest(files: FileSystem, manifest: Record<string, string>): Promise<ManifestMetadata | undefined> {
  if (await files.missingFile(PATH)) return undefined
  for (const line of (await readText(files, PATH)).split('\n')) {
    const [, key, value] = /^([^:]*):(.*)$/s.exec(line.trim()) ?? []
    if (key) manifest[key.trim()] = value.trim()
  }

  const { TweakName = '', TweakAuthor, TweakVersion = '', TweakMetaFile } = manifest
  const metadata: ManifestMetadata = {
    modid: TweakName,
    name: TweakName,
    authors: TweakAuthor ? [TweakAuthor] : [],
    version: TweakVersion,
    description: '',
    url: '',
  }
  const metaPath = `META-INF/${TweakMetaFile}`
  if (!TweakMetaFile || (await files.missingFile(metaPath))) return metadata

  const { id, name, version, authors, description, url } = await readLooseJson(files, metaPath)
  const given = Object.entries({ modid: id, name, version, authors, description, url }).filter(([, value]) => value)
  return { ...metadata, ...Object.fromEntries(given) }
}
