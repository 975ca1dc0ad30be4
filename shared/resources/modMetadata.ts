// Metadata of mods, as the files for each mod loader contain it. Texts that such a file omits are empty.

export interface ForgeModDependency {
  modId: string
  mandatory?: boolean
  /** Kind of the dependency, used by NeoForge in place of `mandatory`: "required", "optional", "incompatible" or "discouraged". */
  type?: string
  versionRange?: string
  ordering?: string
  side?: string
  [key: string]: unknown
}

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

/** Data from the manifest of a mod's jar, for mods that change the game's classes at its start. */
export interface ManifestMetadata {
  modid: string
  name: string
  authors: string[]
  version: string
  description: string
  url: string
}

/** Values of the `@Mod` annotation, with which a class declares a mod for Forge. */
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

/** A mod declared by a subclass of Forge's `DummyModContainer`, as core mods have it. */
export interface ModContainerRecord {
  modid: string
  version: string
}

/** A mod in a nested jar of another mod's jar, which is loaded together with that mod. */
export interface CarriedMod {
  modid: string
  version: string
}

/** The mods in the nested jars of a mod. A field is absent if an earlier version of the launcher read the jar. */
export interface CarryingMetadata {
  carriedMods?: CarriedMod[]
  /** Ids of the mods that the nested mods need. */
  carriedNeeds?: string[]
}

export interface ForgeModMetadata extends CarryingMetadata {
  modid: string
  name: string
  version: string
  /** Versions of Forge that the mod accepts, as a range. "[*]" for any. */
  acceptForge: string
  /** Versions of the game that the mod accepts, as a range. */
  acceptMinecraft: string
  authors: string[]
  /** Path of the mod's logo inside its jar. */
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
  /** Mods that the jar declares by a subclass of `DummyModContainer`. Absent if an earlier version of the launcher read the jar. */
  modContainers?: ModContainerRecord[]
  fmlPluginClassName?: string
  fmlPluginMcVersion?: string
}

export interface NeoForgeModMetadata extends ModsTomlEntry, CarryingMetadata {
  /** Further mods that the same jar declares. */
  children: ModsTomlEntry[]
}

type FabricPerson = string | { name: string; contact?: Record<string, string> }

/** Content of `fabric.mod.json`, which describes a mod for Fabric. */
export interface FabricModMetadata {
  id: string
  version: string
  name?: string
  description?: string
  authors?: FabricPerson[]
  contact?: Record<string, string>
  license?: string | string[]
  /** Path of the mod's icon inside its jar, or one path for each size. */
  icon?: string | Record<string, string>
  environment?: 'client' | 'server' | '*'
  depends?: Record<string, string | string[]>
  provides?: string[]
  /** Jars of other mods inside this one. */
  jars?: { file: string }[]
  [key: string]: unknown
}

/** Content of `quilt.mod.json`, which describes a mod for Quilt. */
export interface QuiltModMetadata extends CarryingMetadata {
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

/** Content of `litemod.json`, which describes a mod for LiteLoader. */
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
