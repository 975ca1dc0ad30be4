import { stat, unlink } from 'node:fs/promises'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { InstallProcessor, InstallProfile } from '#shared/versions/InstallProfile'
import { AnyError } from '#shared/exceptions/AnyError'
import { checksum } from '../../../files/checksum.ts'
import { handleOnlyNotFound } from '../../../files/presence.ts'
import { ZipValidator } from '../../../network/download/validators.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import { MinecraftFolder, type MinecraftLocation } from '../../versions/MinecraftFolder.ts'

/** A processor whose arguments and outputs are complete. The digest of an output is "" when it is not known. */
export type ResolvedProcessor = InstallProcessor & { outputs: Record<string, string> }

/** The processors that one side needs, in their order. */
export function resolveProcessors(side: LaunchSide, profile: InstallProfile, location: MinecraftLocation): ResolvedProcessor[] {
  const resolve = createResolver(side, profile, MinecraftFolder.from(location))
  return selectProcessors(side, profile).map((processor) => {
    const args = processor.args.map(resolve)
    const outputs = Object.entries(listOutputs(processor)).map(([name, sha1]) => [resolve(name), resolveDigest(sha1, resolve)])
    return { ...processor, args, outputs: Object.fromEntries(outputs.filter(([file]) => !isFolder(file!))) }
  })
}

export const selectProcessors = (side: LaunchSide, { processors = [] }: InstallProfile) => processors.filter(({ sides }) => !sides || sides.includes(side))

/** Puts values in place of the names and coordinates that a profile uses in arguments and outputs. */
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

/** What a processor makes, by the names of the profile, with the published digests. */
export function listOutputs({ args, outputs = {} }: InstallProcessor): Record<string, string> {
  // Many programs are told their output without anybody listing it.
  const option = ['--output', '--out-jar'].find((name) => args.includes(name))
  const name = option && args[args.indexOf(option) + 1]
  return name ? { [name]: '', ...outputs } : outputs
}

const isFolder = (path: string) => /[/\\]$/.test(path)

/** The digest of an output may be written with quotes, too. */
export const resolveDigest = (text: string, resolve: (text: string) => string) => resolve(text).replaceAll("'", '')

/** The digest of what a processor has made; nothing when that is missing, or a folder. */
export async function readDigest(file: string): Promise<string | undefined> {
  const stats = await stat(file).catch(handleOnlyNotFound)
  return stats?.isFile() ? checksum(file, 'sha1') : undefined
}

/**
 * Whether everything that a processor would make is there. Files of unknown content may be left from a run that was cut off.
 * @param known the digests of what finished installs have made
 */
export async function isAlreadyDone({ outputs }: ResolvedProcessor, known: ReadonlySet<string>): Promise<boolean> {
  const files = Object.entries(outputs)
  for (const [file, sha1] of files) {
    const digest = await readDigest(file)
    if (!digest || (digest !== sha1.toLowerCase() && !known.has(digest))) return false
  }
  return files.length > 0
}

/** Makes room for what a processor will make: written over, a file would change under the game that has it open. */
export async function removeOutputs({ outputs }: ResolvedProcessor): Promise<void> {
  for (const file of Object.keys(outputs)) {
    const stats = await stat(file).catch(handleOnlyNotFound)
    if (stats?.isFile()) await unlink(file).catch(handleOnlyNotFound)
  }
}

/**
 * Fails when a processor has not made what it should have. The bytes of a jar depend on the Java that packed it, so that a
 * jar need not have the digest that the makers of the loader have published.
 */
export async function checkOutputs({ jar, outputs }: ResolvedProcessor): Promise<void> {
  for (const file of Object.keys(outputs)) {
    const stats = await stat(file).catch(handleOnlyNotFound)
    const problem = !stats ? 'did not make' : stats.isFile() && stats.size === 0 ? 'left empty' : undefined
    if (problem) throw new AnyError('PostProcessFailedError', `The installer's program ${jar} ${problem} ${file}`, undefined, { jarPath: jar })
    if (file.endsWith('.jar')) await new ZipValidator().validate(file)
  }
}
