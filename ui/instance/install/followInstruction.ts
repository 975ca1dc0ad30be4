import type { Instance } from '#shared/instances/Instance'
import { useMinecraftVersions } from '../versionLists/versionLists.ts'
import type { Installer, InstallerTools } from './createInstaller.ts'
import type { InstallInstruction } from './InstallInstruction.ts'

/** So many broken files are no accident: then those that seem sound are fetched again as well. */
const MANY = 15

/**
 * Installs what an instruction names, one kind of trouble at a time: what is left shows when the version is looked at again.
 * @returns the version that the instance should start with from now on, if that is a new one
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

  // One loader may hide what the other lacks.
  if (profile || optifine || forge) return repair(resolvedVersion, runtime, java)
  if (libriares) {
    const libraries = libriares.map(({ library }) => library)
    await installService.installLibraries(libraries, minecraft, libraries.length > MANY)
  }
  // This reads them all: where something is broken, others may only look sound. The index may have to be borrowed.
  const games = assetIndex ? (await read(useMinecraftVersions)).versions : []
  await installService.installAssetsForVersion(
    resolvedVersion,
    games.filter(({ id }) => id === minecraft || id === assetIndex?.version),
  )
  return undefined
}

/** Whether an instance lacks nothing. */
export function isComplete({ resolvedVersion, instance: _, runtime: __, version: ___, ...lacks }: InstallInstruction): boolean {
  return !!resolvedVersion && !Object.values(lacks).some(Boolean)
}

/** Whether an instance still wants what an instruction was made for. */
export const isStillWanted = (instruction: InstallInstruction, instance: Instance) =>
  instruction.version === instance.version && hasSameRuntime(instruction, instance)

const PARTS = ['minecraft', 'forge', 'fabricLoader', 'optifine', 'neoForged', 'labyMod', 'quiltLoader'] as const

/** Whether an instance still is for the same versions of the game and its loaders. */
export const hasSameRuntime = ({ runtime }: InstallInstruction, instance: Instance): boolean =>
  PARTS.every((name) => (runtime[name] || '') === (instance.runtime[name] || ''))

/** Whether an instance still is for all of these versions. It may have got a loader more. */
export const hasWholeRuntime = ({ runtime }: InstallInstruction, instance: Instance): boolean =>
  PARTS.every((name) => !runtime[name] || runtime[name] === instance.runtime[name])
