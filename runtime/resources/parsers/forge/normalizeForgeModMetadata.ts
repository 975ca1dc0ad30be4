import type { CarryingMetadata, ForgeModMetadata, ModAnnotationRecord, ModsTomlEntry } from '#shared/resources/modMetadata'
import { createForgeModMetadata, ForgeModParseFailedError, type RawForgeMod } from './readForgeMod.ts'

const only = (version: string) => `[${version}]`

/** Combines all metadata from the jar of a Forge mod. The newest format takes precedence. */
export function normalizeForgeModMetadata(raw: RawForgeMod): ForgeModMetadata {
  const { modsToml, mcmodInfo, manifestMetadata } = raw
  const annotation = findMainAnnotation(raw)
  const metadata = createForgeModMetadata(raw)
  if (modsToml.length > 0) return { ...metadata, ...describeTomlEntry(modsToml[0], annotation) }
  if (mcmodInfo.length > 0) {
    const [entry] = mcmodInfo
    // Some annotations repeat the id as the name.
    const ownName = annotation?.name === entry.modid ? '' : annotation?.name
    return {
      ...metadata,
      modid: annotation?.modid || entry.modid,
      name: ownName || entry.name || entry.modid,
      version: annotation?.version || entry.version,
      description: entry.description,
      acceptMinecraft: annotation?.acceptedMinecraftVersions || (entry.mcversion && only(entry.mcversion)),
      acceptForge: '[*]',
      authors: entry.authorList,
      logoFile: entry.logoFile,
    }
  }
  if (annotation) {
    const { modid, name, version, acceptedMinecraftVersions } = annotation
    return { ...metadata, modid, name: name || modid, version, acceptMinecraft: acceptedMinecraftVersions }
  }
  if (!manifestMetadata) return metadata
  const { modid, name, version, description, authors } = manifestMetadata
  return { ...metadata, modid, name, version, description, authors }
}

/** Finds the main mod of a jar with several, whose classes can be in any order. It is the first in `mcmod.info`. */
const findMainAnnotation = ({ mcmodInfo, modAnnotations }: RawForgeMod): ModAnnotationRecord | undefined =>
  modAnnotations.find(({ modid }) => modid === mcmodInfo.at(0)?.modid) ?? modAnnotations[0]

function describeTomlEntry(entry: ModsTomlEntry, annotation: ModAnnotationRecord | undefined): Partial<ForgeModMetadata> {
  const getRange = (modId: string) => entry.dependencies.find((dependency) => dependency.modId === modId)?.versionRange
  const described = {
    modid: entry.modid,
    name: entry.displayName,
    version: entry.version ?? '',
    description: entry.description,
    acceptMinecraft: getRange('minecraft') || annotation?.acceptedMinecraftVersions || '',
    acceptForge: getRange('forge') ?? '[*]',
    authors: [entry.authors].flat().filter(Boolean),
    logoFile: entry.logoFile,
  }
  if (entry.modid !== 'optifine') return described

  // The list in OptiFine's jar lacks the required versions of the game and the loader, so these are added from its classes.
  if (!annotation) throw new Error('The classes of OptiFine do not say what it is')
  const common = { mandatory: true, ordering: 'AFTER', side: 'CLIENT' }
  entry.dependencies.push(
    { ...common, modId: 'minecraft', versionRange: only(annotation.mcversion ?? '') },
    { ...common, modId: 'forge', versionRange: entry.loaderVersion },
  )
  return {
    ...described,
    modid: annotation.modid || entry.modid,
    version: annotation.version || described.version,
    description: entry.description || annotation.description,
  }
}

/** Derives metadata for a jar that names no mod. */
export function forceForgeModMetadata(error: ForgeModParseFailedError, fileName: string, carried: Required<CarryingMetadata>): ForgeModMetadata {
  const { asm, manifest } = error
  const { fmlPluginClassName, fmlPluginMcVersion } = asm
  const usesForge = asm.usedForgePackage || asm.usedLegacyFMLPackage || carried.carriedMods.length > 0
  const pluginName = fmlPluginClassName
    ?.split('/')
    .at(-1)!
    .replace(/Plugin$/, '')
  const modid = pluginName || (usesForge ? fileName : '')
  if (!modid) throw error
  const metadata = createForgeModMetadata({ mcmodInfo: [], modsToml: [], manifest, ...asm })
  return { ...metadata, modid, name: modid, ...carried, acceptMinecraft: fmlPluginMcVersion ? only(fmlPluginMcVersion) : '' }
}
