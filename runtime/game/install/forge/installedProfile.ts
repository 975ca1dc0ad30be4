import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { InstallProcessor, InstallProfile } from '#shared/versions/InstallProfile'
import { checksum } from '../../../files/checksum.ts'
import { handleOnlyNotFound } from '../../../files/presence.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { createResolver, resolveDigest, selectProcessors } from './processors.ts'

/** In the folder of a version whose installer has not done all of its work. */
const UNFINISHED = 'install_profile.json'
/** The same, once that work is done. */
const INSTALLED = 'installed_profile.json'

export const writeUnfinishedProfile = (folder: MinecraftFolder, profile: InstallProfile) =>
  replaceFile(join(folder.getVersionRoot(profile.version), UNFINISHED), JSON.stringify(profile))

/** How a version was installed, or is to be installed further; nothing for versions without processors. */
export async function readInstallProfile(folder: MinecraftFolder, version: string) {
  const unfinished = await read(folder, version, UNFINISHED)
  const profile = unfinished ?? (await read(folder, version, INSTALLED))
  return profile && { profile, isFinished: !unfinished }
}

/**
 * Marks the install of one side as done. The profile is kept, since most of what the processors made stands in no list of
 * libraries, with the digests of the files that are there now: those that were published hold for one build of Java only.
 */
export async function finishProfile(folder: MinecraftFolder, profile: InstallProfile, side: LaunchSide, warn?: InstallerOptions['warn']) {
  const resolve = createResolver(side, profile, folder)
  const takeDigest = async ([name, published]: [string, string]) => {
    const file = resolve(name)
    const expected = resolveDigest(published, resolve)
    const actual = expected && (await checksum(file, 'sha1'))
    if (actual !== expected) warn?.(`${file} has the digest ${actual}, not ${expected}. Another Java may have packed it.`)
    return [name, actual]
  }
  const own = await Promise.all(
    selectSide(side, profile).map(async (processor) => {
      const outputs = await Promise.all(Object.entries(processor.outputs ?? {}).map(takeDigest))
      return { ...processor, outputs: Object.fromEntries(outputs) }
    }),
  )
  const otherSide = side === 'client' ? 'server' : 'client'
  const others = selectSide(otherSide, (await read(folder, profile.version, INSTALLED)) ?? profile)
  const root = folder.getVersionRoot(profile.version)
  await replaceFile(join(root, INSTALLED), JSON.stringify({ ...profile, processors: [...own, ...others] }))
  await rm(join(root, UNFINISHED), { force: true })
}

/** Each side has digests of its own. */
const selectSide = (side: LaunchSide, profile: InstallProfile): InstallProcessor[] =>
  selectProcessors(side, profile).map((processor) => ({ ...processor, sides: [side] }))

async function read(folder: MinecraftFolder, version: string, name: string): Promise<InstallProfile | undefined> {
  const text = await readFile(join(folder.getVersionRoot(version), name), 'utf8').catch(handleOnlyNotFound)
  return text === undefined ? undefined : JSON.parse(text)
}
