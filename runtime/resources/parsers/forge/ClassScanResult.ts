import type { ModAnnotationRecord, ModContainerRecord } from '#shared/resources/modMetadata'

/** What the classes of a jar tell of its mods. */
export interface ClassScanResult {
  usedForgePackage: boolean
  usedLegacyFMLPackage: boolean
  usedMinecraftPackage: boolean
  usedMinecraftClientPackage: boolean
  modAnnotations: ModAnnotationRecord[]
  modContainers: ModContainerRecord[]
  /** The class that changes the game at its start. */
  fmlPluginClassName?: string
  fmlPluginMcVersion?: string
}

/** What constants with telling names say. One set for all classes of a jar: such constants often have a class of their own. */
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
