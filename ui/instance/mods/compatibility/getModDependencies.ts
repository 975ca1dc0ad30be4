import type { ForgeModDependency, ForgeModMetadata, McmodInfoEntry, ModsTomlEntry, QuiltModMetadata } from '#shared/resources/modMetadata'
import { getQuiltModId } from '#shared/resources/quiltMods'
import type { Resource } from '#shared/resources/Resource'
import type { ModDependency, ModFile } from '../ModFile.ts'
import { getModProvidedRuntime } from './getModProvidedRuntime.ts'

export function getModDependencies(resource: Pick<Resource, 'metadata'>): ModFile['dependencies'] {
  const { fabric, forge, neoforge, quilt } = resource.metadata
  const own = getModProvidedRuntime(resource)
  const dependencies: ModFile['dependencies'] = {}
  if (fabric) {
    const { depends } = Array.isArray(fabric) ? fabric[0] : fabric
    dependencies.fabric = Object.entries(depends ?? {}).map(([modId, semanticVersion]) => ({ modId, semanticVersion }))
  }
  if (forge) dependencies.forge = uniteNeeds(getForgeDependencies(forge), own)
  if (neoforge) {
    const needs = [neoforge, ...(neoforge.children ?? [])].flatMap((mod) => getTomlDependencies(mod, 'neoforge'))
    dependencies.neoforge = uniteNeeds(needs, own)
  }
  if (quilt) dependencies.quilt = getQuiltDependencies(quilt)
  return dependencies
}

/** Removes requirements that occur twice, and those for mods that the same file contains. */
function uniteNeeds(needs: ModDependency[], own: Record<string, string>): ModDependency[] {
  const others = needs.filter(({ modId }) => !(modId in own))
  return [...new Map(others.map((need) => [JSON.stringify(need), need])).values()]
}

/** Programming languages that need no library. "minecraft" is for mods without code. */
const BUILTIN_LANGUAGES = ['javafml', 'lowcodefml', 'minecraft']

function getTomlDependencies({ dependencies, modLoader, loaderVersion }: ModsTomlEntry, loader: string): ModDependency[] {
  const needs = (dependencies ?? []).flatMap(toModDependency)
  if (!modLoader || BUILTIN_LANGUAGES.includes(modLoader)) return withLoader(needs, { modId: loader, versionRange: loaderVersion })
  const library = { modId: modLoader, versionRange: loaderVersion, isLanguage: true }
  return withLoader(needs.some(({ modId }) => modId === modLoader) ? needs : [...needs, library], { modId: loader })
}

function toModDependency({ modId, versionRange, mandatory, type, side }: ForgeModDependency): ModDependency[] {
  const kind = type?.toLowerCase() ?? (mandatory === false ? 'optional' : 'required')
  // The requirement "discouraged" is only a warning: the game runs with both mods.
  if (kind === 'discouraged') return []
  if (kind === 'incompatible') return [{ modId, versionRange, isUnwanted: true }]
  // What only servers need is not missing in the player's game.
  return [{ modId, versionRange, optional: kind !== 'required' || side === 'SERVER' }]
}

/**
 * Adds the loader to a mod's requirements. Every mod needs its loader, even if it does not declare that. The first versions of NeoForge
 * read the metadata for Forge.
 */
const withLoader = (dependencies: ModDependency[], loader: ModDependency) =>
  dependencies.some(({ modId }) => modId === loader.modId || modId === 'neoforge') ? dependencies : [...dependencies, loader]

function getForgeDependencies({ modsToml, modAnnotations, mcmodInfo }: ForgeModMetadata): ModDependency[] {
  if (modsToml?.length) return modsToml.flatMap((mod) => getTomlDependencies(mod, 'forge'))
  if (!modAnnotations?.length) return (mcmodInfo ?? []).flatMap((info) => getListedDependencies(info) ?? [])
  const needs = modAnnotations.flatMap(({ modid, dependencies, useMetadata, acceptedMinecraftVersions }) => {
    const info = mcmodInfo?.find((each) => each.modid === modid)
    // `mcmod.info` takes precedence over the annotation, unless the annotation forbids that.
    const listed = useMetadata === false && dependencies ? undefined : getListedDependencies(info)
    const needs = listed ?? parseAnnotatedDependencies(dependencies)
    const mcversion = info?.mcversion
    if (acceptedMinecraftVersions) needs.push({ modId: 'minecraft', versionRange: acceptedMinecraftVersions })
    // In many builds, `mcversion` is still the placeholder "${mcversion}".
    else if (mcversion && /^\d/.test(mcversion)) needs.push({ modId: 'minecraft', semanticVersion: `~${mcversion}` })
    return needs
  })
  return withLoader(needs, { modId: 'forge', versionRange: '[*]' })
}

/** Returns the mods that `mcmod.info` requires, or nothing if the file is not meant to be used. Many mods write that flag as a string. */
function getListedDependencies(info: McmodInfoEntry | undefined): ModDependency[] | undefined {
  if (`${info?.useDependencyInformation}` !== 'true') return undefined
  return [info!.requiredMods].flat().flatMap((mod) => (mod && typeof mod === 'string' ? parseNeededMod(mod) : []))
}

/** Parses a text such as "required-after:Forge@[14.23,);after:jei". */
function parseAnnotatedDependencies(text = ''): ModDependency[] {
  return text.split(';').flatMap((part) => {
    const [kind, mod = ''] = part.split(':')
    return kind.startsWith('required') && mod ? parseNeededMod(mod) : []
  })
}

function parseNeededMod(text: string): ModDependency {
  const [modId, versionRange = ''] = text.trim().split('@')
  return { modId: modId === 'Forge' ? 'forge' : modId, versionRange }
}

interface QuiltDependency {
  id: string
  versions?: string | string[] | { any?: string[]; all?: string[] }
  optional?: boolean
}

/** Quilt's mods declare another mod by its id, or as a record with versions. A nested list contains alternatives, and is skipped. */
function getQuiltDependencies({ quilt_loader }: QuiltModMetadata): ModDependency[] {
  const depends = quilt_loader?.depends as QuiltDependency | string | (QuiltDependency | string | unknown[])[] | undefined
  return [depends ?? []].flat().flatMap((need) => {
    if (typeof need === 'string') return { modId: getQuiltModId(need) }
    if (Array.isArray(need) || !need?.id) return []
    const { id, versions, optional } = need
    const semanticVersion = typeof versions === 'object' && !Array.isArray(versions) ? (versions.any ?? versions.all?.join(' ')) : versions
    return { modId: getQuiltModId(id), semanticVersion, optional }
  })
}

/** Returns the game versions that a mod needs, in the mod's own notation. */
export function getMinecraftDependencyRange({ dependencies }: Pick<ModFile, 'dependencies'>): string | undefined {
  const minecraft = Object.values(dependencies)
    .flat()
    .find(({ modId }) => modId === 'minecraft')
  return minecraft && ([minecraft.semanticVersion ?? []].flat().join(' ') || minecraft.versionRange)
}
