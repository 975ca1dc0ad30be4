import { readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { InstallProcessor, InstallProfile } from '#shared/versions/InstallProfile'
import { handleOnlyNotFound, readdirIfPresent } from '../../../files/presence.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { createResolver, listOutputs, readDigest, resolveDigest, selectProcessors } from './processors.ts'

/** File name of the install profile in a version's folder, while the install for the client or the server is not finished. */
const UNFINISHED = { client: 'install_profile.json', server: 'server_install_profile.json' }
/** File name of the install profile in a version's folder after a finished install. */
const INSTALLED = 'installed_profile.json'

export const writeUnfinishedProfile = (folder: MinecraftFolder, profile: InstallProfile, side: LaunchSide) =>
  replaceFile(join(folder.getVersionRoot(profile.version), UNFINISHED[side]), JSON.stringify(profile))

/** Reads the install profile of a version, and whether this side is installed. Undefined for versions without processors. */
export async function readInstallProfile(folder: MinecraftFolder, version: string, side: LaunchSide) {
  const unfinished = await read(folder, version, UNFINISHED[side])
  const installed = unfinished ? undefined : await read(folder, version, INSTALLED)
  // If only the install of the other side (client or server) has begun, its profile also describes this one.
  const profile = unfinished ?? installed ?? (await read(folder, version, UNFINISHED[getOther(side)]))
  return profile && { profile, isFinished: !!installed }
}

/** Digests of all files that finished installs have generated. Loaders for the same version of the game share many files. */
export async function readMadeDigests(folder: MinecraftFolder): Promise<ReadonlySet<string>> {
  const versions = await readdirIfPresent(folder.versions)
  // Ignore a profile that cannot be read: it only saves work.
  const profiles = await Promise.all(versions.map((version) => read(folder, version, INSTALLED).catch(() => undefined)))
  const digests = profiles.flatMap((profile) => profile?.processors ?? []).flatMap(({ outputs = {} }) => Object.values(outputs))
  return new Set(digests.filter(Boolean))
}

/**
 * Marks the install of one side as finished. The saved profile gets the digests of the local files, as published ones are
 * missing, or differ with the Java that packed a jar.
 */
export async function finishProfile(folder: MinecraftFolder, profile: InstallProfile, side: LaunchSide, warn?: InstallerOptions['warn']) {
  const resolve = createResolver(side, profile, folder)
  const takeDigest = async ([name, published]: [string, string]) => {
    const file = resolve(name)
    const expected = resolveDigest(published, resolve)
    const actual = (await readDigest(file)) ?? ''
    if (expected && actual !== expected) warn?.(`${file} has the digest ${actual}, not ${expected}. Another Java may have packed it.`)
    return [name, actual]
  }
  const own = await Promise.all(
    selectSide(side, profile).map(async (processor) => {
      const outputs = await Promise.all(Object.entries(listOutputs(processor)).map(takeDigest))
      return { ...processor, outputs: Object.fromEntries(outputs) }
    }),
  )
  const others = selectSide(getOther(side), (await read(folder, profile.version, INSTALLED)) ?? profile)
  const root = folder.getVersionRoot(profile.version)
  await replaceFile(join(root, INSTALLED), JSON.stringify({ ...profile, processors: [...own, ...others] }))
  await unlink(join(root, UNFINISHED[side])).catch(handleOnlyNotFound)
}

const getOther = (side: LaunchSide) => (side === 'client' ? 'server' : 'client')

/** Splits processors by side, as the digests of their outputs differ between client and server. */
const selectSide = (side: LaunchSide, profile: InstallProfile): InstallProcessor[] =>
  selectProcessors(side, profile).map((processor) => ({ ...processor, sides: [side] }))

async function read(folder: MinecraftFolder, version: string, name: string): Promise<InstallProfile | undefined> {
  const text = await readFile(join(folder.getVersionRoot(version), name), 'utf8').catch(handleOnlyNotFound)
  return text === undefined ? undefined : JSON.parse(text)
}
