import type { InstallProfile } from '#shared/versions/InstallProfile'
import { getBareVersion } from '#shared/versions/loaderVersions'

export interface ForgeVersion {
  /** With or without the version of the game around it. */
  version: string
  mcversion: string
  /** What the list of versions says of the installer. */
  installer?: { path: string; sha1?: string }
}

/** The versions under which the repository may have a version of Forge, the likely one first. */
export function getForgeArtifactVersions({ version, mcversion }: ForgeVersion): string[] {
  const short = `${mcversion}-${getBareVersion(version, mcversion)}`
  // Most builds for 1.7 and 1.8, and some for 1.9 and 1.10, have the version of the game at the end, too.
  const long = [mcversion, `${mcversion}.0`].map((end) => `${short}-${end}`)
  if (/^1\.[78](\.|$)/.test(mcversion)) return [long[0]!, short]
  return /^1\.(9|10)(\.|$)/.test(mcversion) ? [short, ...long] : [short]
}

/** The first versions of NeoForge, all for one version of the game, still call themselves Forge. */
export function getNeoForgedName(minecraft: string, version: string): string {
  const isForge = version.startsWith('47.') || version.startsWith(`${minecraft}-`)
  return isForge ? `net.neoforged:forge:${minecraft}-${getBareVersion(version, minecraft)}` : `net.neoforged:neoforge:${version}`
}

/** Which loader a profile installs, as its installer is asked for. */
export function getLoaderOfProfile({ profile, version, minecraft, data }: InstallProfile) {
  const isNeoForged = profile === 'NeoForge' || !!data?.INSTALLER?.client.startsWith('[net.neoforged:')
  return { isNeoForged, version: getBareVersion(version.replace(/^neoforge-/, '').replace(/-forge-?/, '-'), minecraft) }
}
