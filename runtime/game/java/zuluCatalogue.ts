import { join } from 'node:path'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { ZULU_BUILDS, ZULU_CATALOGUE } from '../../network/services.ts'
import { canRunX64, getJavaPlatform } from './javaPlatform.ts'
import builtinCatalogue from './zuluBuilds.json' with { type: 'json' }

export interface ZuluBuild {
  os: string
  architecture: string
  /** What this build has beyond the plain Zulu build: "javafx", "musl", "crac". */
  features: string[]
  sha256: string
  url: string
  /** Size of the archive, in bytes. */
  size?: number
}

/** List of Zulu builds, by the component name of the game's runtime that they can replace. */
interface ZuluCatalogue {
  /** Date of the last change of the list of builds, as an HTTP date. */
  modified: string
  [component: string]: ZuluBuild[] | string
}

/** Downloads the list of Zulu builds if it has changed since the stored one. */
export async function setupZuluCache(app: LauncherApp, address = ZULU_CATALOGUE): Promise<void> {
  if (!address) return
  const { modified } = await readCatalogue(app)
  const response = await app.fetch(address, { headers: { 'If-Modified-Since': modified } })
  if (!response.ok) return
  const catalogue = await response.json()
  if (!isCatalogue(catalogue)) throw new InternalError('ZuluCatalogueError', `What ${address} gives is no list of Zulu builds`)
  await replaceFile(getFile(app), JSON.stringify(catalogue, null, 2))
}

/** Finds the Zulu build that replaces one of the game's own runtimes on this system. */
export async function getZuluJRE(app: LauncherApp, component: string, platform = getJavaPlatform()): Promise<ZuluBuild> {
  const builds = (await readCatalogue(app))[component]
  const { os, arch, isMusl } = platform
  const usable = (Array.isArray(builds) ? builds : []).filter((build) => build.os === os && build.features.includes('musl') === isMusl)
  const findFor = (processor: string) => usable.filter(({ architecture }) => architecture === processor)
  const own = findFor(arch)
  const fitting = own.length === 0 && canRunX64({ os, arch }) ? findFor('x64') : own
  // A build with JavaFX can do everything that the plain build can.
  const build = fitting.find(({ features }) => features.includes('javafx')) ?? fitting[0]
  if (!build) throw new AnyError('ZuluNotFoundError', `No zulu jre found for ${os} ${arch}`)
  return build
}

const getFile = ({ appDataPath }: LauncherApp) => join(appDataPath, 'zulu.json')

/** Returns the downloaded list of Zulu builds, or the built-in one if that is newer. */
async function readCatalogue(app: LauncherApp): Promise<ZuluCatalogue> {
  const fetched = await tryReadJson(getFile(app))
  const isNewer = isCatalogue(fetched) && Date.parse(fetched.modified) >= Date.parse(builtinCatalogue.modified)
  return isNewer ? fetched : builtinCatalogue
}

/** The launcher downloads and runs these builds, so each needs a digest and a URL of Zulu's download server. */
function isCatalogue(value: unknown): value is ZuluCatalogue {
  const { modified, ...components } = Object(value)
  const lists = Object.values(components)
  return typeof modified === 'string' && lists.every((builds) => Array.isArray(builds) && builds.every(isBuild))
}

function isBuild(value: unknown): value is ZuluBuild {
  const { os, architecture, features, sha256, url } = Object(value)
  return (
    typeof os === 'string' &&
    typeof architecture === 'string' &&
    Array.isArray(features) &&
    /^[\da-f]{64}$/i.test(sha256) &&
    typeof url === 'string' &&
    url.startsWith(ZULU_BUILDS) &&
    /^[\w.+-]+\.(tar\.gz|zip)$/.test(url.slice(ZULU_BUILDS.length))
  )
}
