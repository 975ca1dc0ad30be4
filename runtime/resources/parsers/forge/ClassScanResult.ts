import type { ModAnnotationRecord, ModContainerRecord } from '#shared/resources/modMetadata'

export interface ClassScanResult {
  usedForgePackage: boolean
  usedLegacyFMLPackage: boolean
  usedMinecraftPackage: boolean
  usedMinecraftClientPackage: boolean
  modAnnotations: ModAnnotationRecord[]
  modContainers: ModContainerRecord[]
  /** Name of the class by which a mod changes the game's code at its start. */
  fmlPluginClassName?: string
  fmlPluginMcVersion?: string
}

/** Constants that describe a mod, such as `MOD_ID`. Shared by all classes of a jar, as they often have a class of their own. */
export interface FieldGuesses {
  modid?: string
  name?: string
  version?: string
}

export const createClassScanResult = (): ClassScanResult => ({
  usedForgePackage: false,
  usedLegacyFMLPackage: false,
  usedMinecraftPackage: false,
  usedMinecraftClientPackage: false,
  modAnnotations: [],
  modContainers: [],
})

export const createAnnotationRecord = (): ModAnnotationRecord => ({
  modid: '',
  name: '',
  version: '',
  dependencies: '',
  useMetadata: true,
  clientSideOnly: false,
  serverSideOnly: false,
  acceptedMinecraftVersions: '',
  acceptableRemoteVersions: '',
  acceptableSaveVersions: '',
  modLanguage: 'java',
  modLanguageAdapter: '',
  value: '',
})
