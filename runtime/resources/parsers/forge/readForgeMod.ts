import { InternalError } from '#shared/exceptions/AnyError'
import type { ForgeModMetadata, ManifestMetadata, McmodInfoEntry, ModsTomlEntry } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { createClassScanResult, type ClassScanResult } from './ClassScanResult.ts'
import { readForgeModAsm } from './readForgeModAsm.ts'
import { readForgeModJson } from './readForgeModJson.ts'
import { readForgeModManifest } from './readForgeModManifest.ts'
import { readForgeModToml } from './readForgeModToml.ts'

interface ForgeModFiles {
  mcmodInfo: McmodInfoEntry[]
  manifest: Record<string, string>
  /** What the jar's manifest says about the mod. Only set if it has the mod's id. */
  manifestMetadata?: ManifestMetadata
  modsToml: ModsTomlEntry[]
}

export type RawForgeMod = ForgeModFiles & ClassScanResult

/** No part of the jar names a mod. The error contains what was found nevertheless. */
export class ForgeModParseFailedError extends InternalError {
  constructor(
    readonly mod: unknown,
    readonly asm: ClassScanResult,
    readonly manifest: Record<string, string>,
  ) {
    super('ForgeModParseFailedError', 'Cannot find the mod metadata in the mod!')
  }
}

export async function readForgeModFiles(files: FileSystem): Promise<ForgeModFiles> {
  const mcmodInfo = await readForgeModJson(files)
  const manifest: Record<string, string> = {}
  const manifestMetadata = await readForgeModManifest(files, manifest)
  const modsToml = await readForgeModToml(files, manifest)
  return { mcmodInfo, manifest, modsToml, ...(manifestMetadata?.modid && { manifestMetadata }) }
}

export const namesMod = ({ mcmodInfo, manifestMetadata, modsToml }: ForgeModFiles) => mcmodInfo.length > 0 || !!manifestMetadata || modsToml.length > 0

/** Adds what the classes of a Forge mod say about it. If one cannot be read, the others' results are unreliable and not used. */
export async function addClasses(files: FileSystem, found: ForgeModFiles): Promise<RawForgeMod> {
  const classes = await readForgeModAsm(files).catch(createClassScanResult)
  if (!namesMod(found) && classes.modAnnotations.length === 0) throw new ForgeModParseFailedError(files, classes, found.manifest)
  return { ...found, ...classes }
}

export const createForgeModMetadata = (raw: RawForgeMod): ForgeModMetadata => ({
  modid: '',
  name: '',
  version: '',
  acceptForge: '',
  acceptMinecraft: '',
  authors: [],
  logoFile: '',
  description: '',
  ...raw,
})
