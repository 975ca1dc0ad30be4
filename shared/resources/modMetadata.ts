// What the mod loaders' own files say of a mod. Texts that a file leaves out are empty.

export interface ForgeModDependency {
  modId: string
  mandatory?: boolean
  /** NeoForge's word in the place of `mandatory`: "required", "optional", "incompatible" or "discouraged". */
  type?: string
  versionRange?: string
  ordering?: string
  side?: string
  [key: string]: unknown
}

/** One mod of a `mods.toml`. */
export interface ModsTomlEntry {
  modid: string
  authors: string | string[]
  version?: string
  displayName: string
  description: string
  displayURL: string
  updateJSONURL: string
  provides: string[]
  dependencies: ForgeModDependency[]
  logoFile: string
  credits: string
  loaderVersion: string
  modLoader: string
  issueTrackerURL: string
}

/** One mod of an `mcmod.info`. */
export interface McmodInfoEntry {
  modid: string
  name: string
  description: string
  version: string
  mcversion: string
  url: string
  updateUrl: string
  updateJSON: string
  authorList: string[]
  credits: string
  logoFile: string
  screenshots: string[]
  parent: string
  useDependencyInformation: boolean
  requiredMods: string[]
  dependencies: string[]
  dependants: string[]
}

/** What a jar's manifest says of mods that change the game at its start. */
export interface ManifestMetadata {
  modid: string
  name: string
  authors: string[]
  version: string
  description: string
  url: string
}

/** A mod as its classes describe it. */
export interface ModAnnotationRecord {
  modid: string
  name: string
  version: string
  dependencies: string
  useMetadata: boolean
  clientSideOnly: boolean
  serverSideOnly: boolean
  acceptedMinecraftVersions: string
  acceptableRemoteVersions: string
  acceptableSaveVersions: string
  modLanguage: string
  modLanguageAdapter: string
  value: string
  mcversion?: string
  description?: string
  authorList?: string[]
  url?: string
  [member: string]: unknown
}

/** A mod that a class stands for, as those do that change the game at its start. */
export interface ModContainerRecord {
  modid: string
  version: string
}

/** A mod that lies in `META-INF/jarjar` of another, and is loaded with it. */
export interface CarriedMod {
  modid: string
  version: string
}

export interface ForgeModMetadata {
  modid: string
  name: string
  version: string
  /** A version range, "[*]" for any. */
  acceptForge: string
  /** A version range. */
  acceptMinecraft: string
  authors: string[]
  /** A path inside the jar. */
  logoFile: string
  description: string
  mcmodInfo: McmodInfoEntry[]
  manifest: Record<string, string>
  manifestMetadata?: ManifestMetadata
  modsToml: ModsTomlEntry[]
  usedForgePackage: boolean
  usedLegacyFMLPackage: boolean
  usedMinecraftPackage: boolean
  usedMinecraftClientPackage: boolean
  modAnnotations: ModAnnotationRecord[]
  /** Missing where an earlier version of the launcher has read the mod. */
  modContainers?: ModContainerRecord[]
  /** The same. */
  carriedMods?: CarriedMod[]
  fmlPluginClassName?: string
  fmlPluginMcVersion?: string
}

export interface NeoForgeModMetadata extends ModsTomlEntry {
  /** The other mods of the same jar. */
  children: ModsTomlEntry[]
  /** Missing where an earlier version of the launcher has read the mod. */
  carriedMods?: CarriedMod[]
}

type FabricPerson = string | { name: string; contact?: Record<string, string> }

/** `fabric.mod.json` as the mod has it. */
export interface FabricModMetadata {
  id: string
  version: string
  name?: string
  description?: string
  authors?: FabricPerson[]
  contact?: Record<string, string>
  license?: string | string[]
  /** A path inside the jar, or one for each size. */
  icon?: string | Record<string, string>
  environment?: 'client' | 'server' | '*'
  depends?: Record<string, string | string[]>
  provides?: string[]
  /** Mods inside this one. */
  jars?: { file: string }[]
  [key: string]: unknown
}

/** `quilt.mod.json` as the mod has it. */
export interface QuiltModMetadata {
  quilt_loader: {
    id: string
    version: string
    metadata?: {
      name?: string
      description?: string
      contributors?: Record<string, string>
      contact?: Record<string, string>
      license?: string | string[] | object
      icon?: string | Record<string, string>
    }
    [key: string]: unknown
  }
  minecraft?: { environment?: 'client' | 'dedicated_server' | '*' }
  [key: string]: unknown
}

/** `litemod.json` as the mod has it. */
export interface LiteloaderModMetadata {
  name: string
  mcversion: string
  version: string
  revision?: number
  author?: string
  description?: string
  url?: string
  [key: string]: unknown
}
