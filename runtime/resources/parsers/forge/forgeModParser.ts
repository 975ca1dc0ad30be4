/*
 * Turns the jar of a Forge mod into metadata, from which the icon, suggested name and URIs are
 * derived. Files that describe the mod are read first and classes only if those do not suffice. If
 * nothing names a mod, the error brings along what was found, and metadata is derived from that
 * and the file name. Mods carried in nested jars are added in both cases.
 */
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { readCarriedMods } from '../readCarriedMods.ts'
import { readIconFile } from '../readIcon.ts'
import type { ResourceTypeParser } from '../ResourceTypeParser.ts'
import { createClassScanResult } from './ClassScanResult.ts'
import { forceForgeModMetadata, normalizeForgeModMetadata } from './normalizeForgeModMetadata.ts'
import { addClasses, ForgeModParseFailedError, namesMod, readForgeModFiles, type RawForgeMod } from './readForgeMod.ts'

export const forgeModParser: ResourceTypeParser<'forge'> = {
  type: 'forge',
  domain: 'mods',
  ext: '.jar',
  async parseMetadata(files, fileName, found) {
    try {
      return { ...normalizeForgeModMetadata(await readWhatTells(files, found)), ...(await readCarriedMods(files)) }
    } catch (error) {
      // Other errors, such as the one for a mod of another loader, have to reach the caller, or
      // such a jar would get forced Forge metadata.
      if (!(error instanceof ForgeModParseFailedError)) throw error
      return forceForgeModMetadata(error, fileName.replace(/\.jar$/, ''), await readCarriedMods(files))
    }
  },
  parseIcon: ({ logoFile }, files) => readIconFile(files, logoFile),
  getSuggestedName: ({ name, modid, version }) => [name || modid, ...(version ? [version] : [])].join('-'),
  getUri({ mcmodInfo, modsToml, modAnnotations, manifestMetadata }) {
    const toUri = ({ modid, version }: { modid: string; version?: string }) => `forge:${modid}:${version ?? ''}`
    const uris = [...mcmodInfo, ...modsToml].map(toUri)
    const guessed = [...modAnnotations, ...(manifestMetadata ? [manifestMetadata] : [])].filter(({ modid, version }) => modid && version)
    // An annotation often repeats a declared mod, so equal URIs are added once. If the versions
    // differ, as in `forge:a:1` and `forge:a:1.0`, both stay.
    for (const uri of guessed.map(toUri)) if (!uris.includes(uri)) uris.push(uri)
    return uris
  },
}

/**
 * Reads the classes only if necessary, since that takes many times as long as everything else. Newer mods have all metadata in
 * `mods.toml`, except for OptiFine. A mod for another loader does not become one for Forge because its classes refer to Forge.
 */
async function readWhatTells(files: FileSystem, others: ResourceMetadata): Promise<RawForgeMod> {
  const found = await readForgeModFiles(files)
  const classes = createClassScanResult()
  // The scan result is blank here, so its flags being false does not mean that the classes avoid
  // those packages.
  if (found.modsToml.some(({ modid }) => modid !== 'optifine')) return { ...found, ...classes }
  const isForOther = others.fabric || others.quilt || (await files.existsFile('META-INF/neoforge.mods.toml'))
  // A jar for several loaders passes if one of its files names a Forge mod.
  if (isForOther && !namesMod(found)) throw new Error('This is a mod for another loader')
  return addClasses(files, found)
}
