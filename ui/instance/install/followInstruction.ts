import type { Instance } from '#shared/instances/Instance'
import { useMinecraftVersions } from '../versionLists/versionLists.ts'
import type { Installer, InstallerTools } from './createInstaller.ts'
import type { InstallInstruction } from './InstallInstruction.ts'

/** If more libraries than this are missing or damaged, they are downloaded without checking their existing files first. */
const MANY = 15

/**
 * Installs what an instance lacks. Some problems only appear after others have been solved, so the version has to be checked again.
 * @returns the id of the version that the instance should start with from now on, if it is a new one
 */
export async function followInstruction(
  instruction: InstallInstruction,
  { install, repair, provideJava }: Installer,
  { installService, versionService, read }: InstallerTools,
): Promise<string | undefined> {
  const { instance, runtime, resolvedVersion, jar, profile, optifine, forge, libriares, assetIndex } = instruction
  const { minecraft } = runtime

  if (!resolvedVersion) return install(runtime, instance)

  if (jar) await installService.installMinecraftJar(resolvedVersion, 'client')
  const java = await provideJava(await versionService.resolveLocalVersion(resolvedVersion), instance)

  // A problem of one loader may hide a problem of the other.
  if (profile || optifine || forge) return repair(resolvedVersion, runtime, java)
  if (libriares) {
    const libraries = libriares.map(({ library }) => library)
    await installService.installLibraries(libraries, minecraft, libraries.length > MANY)
  }
  // Checks all assets, as more of them may be damaged. If the version has no asset index, that of another version is used.
  const games = assetIndex ? (await read(useMinecraftVersions)).versions : []
  await installService.installAssetsForVersion(
    resolvedVersion,
    games.filter(({ id }) => id === minecraft || id === assetIndex?.version),
  )
  return undefined
}

export function isComplete({ resolvedVersion, instance: _, runtime: __, version: ___, ...lacks }: InstallInstruction): boolean {
  return !!resolvedVersion && !Object.values(lacks).some(Boolean)
}

/** Whether the instance still has the version for which the instruction was created. Otherwise the instruction is outdated. */
export const isStillWanted = (instruction: InstallInstruction, instance: Instance) =>
  instruction.version === instance.version && hasSameRuntime(instruction, instance)

const PARTS = ['minecraft', 'forge', 'fabricLoader', 'optifine', 'neoForged', 'labyMod', 'quiltLoader'] as const

export const hasSameRuntime = ({ runtime }: InstallInstruction, instance: Instance): boolean =>
  PARTS.every((name) => (runtime[name] || '') === (instance.runtime[name] || ''))

/** Whether the instance still has the game and all loaders of the instruction. It may have got another loader as well. */
export const hasWholeRuntime = ({ runtime }: InstallInstruction, instance: Instance): boolean =>
  PARTS.every((name) => !runtime[name] || runtime[name] === instance.runtime[name])
