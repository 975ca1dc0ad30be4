import type { InstallProfile } from '#shared/versions/InstallProfile'
import { getBareVersion } from '#shared/versions/loaderVersions'

export interface ForgeVersion {
  /** Version of Forge, with or without the game's version before and after it. */
  version: string
  mcversion: string
  /** The installer's entry in the list of versions. */
  installer?: { path: string; sha1?: string }
}

/** Possible versions in the Maven repository, the most likely first. */
export function getForgeArtifactVersions({ version, mcversion }: ForgeVersion): string[] {
  const short = `${mcversion}-${getBareVersion(version, mcversion)}`
  // Most builds for 1.7 and 1.8, and some for 1.9 and 1.10, have the game's version also at the end.
  const long = [mcversion, `${mcversion}.0`].map((end) => `${short}-${end}`)
  if (/^1\.[78](\.|$)/.test(mcversion)) return [long[0]!, short]
  return /^1\.(9|10)(\.|$)/.test(mcversion) ? [short, ...long] : [short]
}

/** Maven coordinate of a NeoForge version. The first ones, all for 1.20.1, are still published as "forge". */
export function getNeoForgedName(minecraft: string, version: string): string {
  const isForge = version.startsWith('47.') || version.startsWith(`${minecraft}-`)
  return isForge ? `net.neoforged:forge:${minecraft}-${getBareVersion(version, minecraft)}` : `net.neoforged:neoforge:${version}`
}

/** Returns the loader of a profile, and its version in the form that `installForge` and `installNeoForged` take. */
export function getLoaderOfProfile({ profile, version, minecraft, data }: InstallProfile) {
  const isNeoForged = profile === 'NeoForge' || !!data?.INSTALLER?.client.startsWith('[net.neoforged:')
  return { isNeoForged, version: getBareVersion(version.replace(/^neoforge-/, '').replace(/-forge-?/, '-'), minecraft) }
}
