import { stat, unlink } from 'node:fs/promises'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { InstallProcessor, InstallProfile } from '#shared/versions/InstallProfile'
import { AnyError } from '#shared/exceptions/AnyError'
import { checksum } from '../../../files/checksum.ts'
import { handleOnlyNotFound } from '../../../files/presence.ts'
import { ZipValidator } from '../../../network/download/validators.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import { MinecraftFolder, type MinecraftLocation } from '../../versions/MinecraftFolder.ts'

/** Processor with resolved arguments and outputs. An output without a published digest has "". */
export type ResolvedProcessor = InstallProcessor & { outputs: Record<string, string> }

export function resolveProcessors(side: LaunchSide, profile: InstallProfile, location: MinecraftLocation): ResolvedProcessor[] {
  const resolve = createResolver(side, profile, MinecraftFolder.from(location))
  return selectProcessors(side, profile).map((processor) => {
    const args = processor.args.map(resolve)
    const outputs = Object.entries(listOutputs(processor)).map(([name, sha1]) => [resolve(name), resolveDigest(sha1, resolve)])
    return { ...processor, args, outputs: Object.fromEntries(outputs.filter(([file]) => !isFolder(file!))) }
  })
}

export const selectProcessors = (side: LaunchSide, { processors = [] }: InstallProfile) => processors.filter(({ sides }) => !sides || sides.includes(side))

/** Replaces variables and Maven coordinates in a profile's texts with their values and paths. */
export function createResolver(side: LaunchSide, { minecraft, data = {} }: InstallProfile, folder: MinecraftFolder) {
  const resolveCoordinate = (text: string) => {
    const coordinate = /^\[(.+)\]$/.exec(text)?.[1]
    return coordinate ? folder.getLibraryByPath(LibraryInfo.resolve(coordinate).path) : text
  }
  const values: Record<string, string> = {
    SIDE: side,
    MINECRAFT_JAR: folder.getVersionJar(minecraft, side),
    ROOT: folder.root,
    MINECRAFT_VERSION: minecraft,
    LIBRARY_DIR: folder.libraries,
  }
  for (const [name, value] of Object.entries(data)) values[name] = resolveCoordinate(value[side]).replace(/^'(.*)'$/, '$1')
  return (text: string) => {
    const path = resolveCoordinate(text)
    return path === text ? text.replace(/\{([\w-]+)\}/g, (_, name) => values[name] ?? '') : path
  }
}

/** Returns a processor's output files, as named in the profile, with their published digests. */
export function listOutputs({ args, outputs = {} }: InstallProcessor): Record<string, string> {
  // Many processors do not list their output, but have it in their arguments.
  const option = ['--output', '--out-jar'].find((name) => args.includes(name))
  const name = option && args[args.indexOf(option) + 1]
  return name ? { [name]: '', ...outputs } : outputs
}

const isFolder = (path: string) => /[/\\]$/.test(path)

/** Resolves a digest from a profile, which may be in quotes. */
export const resolveDigest = (text: string, resolve: (text: string) => string) => resolve(text).replaceAll("'", '')

/** SHA-1 of a generated file. Undefined if it is missing, or a folder. */
export async function readDigest(file: string): Promise<string | undefined> {
  const stats = await stat(file).catch(handleOnlyNotFound)
  return stats?.isFile() ? checksum(file, 'sha1') : undefined
}

/**
 * Whether all outputs of a processor exist, with a known digest. Others may come from an interrupted run.
 * @param known digests of files that finished installs have generated
 */
export async function isAlreadyDone({ outputs }: ResolvedProcessor, known: ReadonlySet<string>): Promise<boolean> {
  const files = Object.entries(outputs)
  for (const [file, sha1] of files) {
    const digest = await readDigest(file)
    if (!digest || (digest !== sha1.toLowerCase() && !known.has(digest))) return false
  }
  return files.length > 0
}

/** Deletes old outputs before a processor runs. If it overwrote them, they would change under a running game. */
export async function removeOutputs({ outputs }: ResolvedProcessor): Promise<void> {
  for (const file of Object.keys(outputs)) {
    const stats = await stat(file).catch(handleOnlyNotFound)
    if (stats?.isFile()) await unlink(file).catch(handleOnlyNotFound)
  }
}

/**
 * Checks the files that a processor has generated. Throws if one is missing or damaged. Digests are not compared: they depend on
 * the Java that packed a jar.
 */
export async function checkOutputs({ jar, outputs }: ResolvedProcessor): Promise<void> {
  for (const file of Object.keys(outputs)) {
    const stats = await stat(file).catch(handleOnlyNotFound)
    const problem = !stats ? 'did not make' : stats.isFile() && stats.size === 0 ? 'left empty' : undefined
    if (problem) throw new AnyError('PostProcessFailedError', `The installer's program ${jar} ${problem} ${file}`, undefined, { jarPath: jar })
    if (file.endsWith('.jar')) await new ZipValidator().validate(file)
  }
}
