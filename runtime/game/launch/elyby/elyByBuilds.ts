import { join } from 'node:path'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { tryReadJson } from '../../../files/tryReadJson.ts'
import { ELYBY_BUILDS } from '../../../network/services.ts'

/** A build of the game's library authlib that loads skins from Ely.by. */
interface ElyByBuild {
  /** Version of the game, or the beginning of several versions. */
  minecraft: string
  /** Name of the build's archive, without its extension. */
  id: string
  canForge?: boolean
}

/** Builds in the order in which `findBuild` tries them: newer versions first, and builds that support Forge before others. */
const builtinBuilds: ElyByBuild[] = [
  { minecraft: '1.21.2', id: '1.21.2-authlib' },
  { minecraft: '1.21', id: '1.20.5-1.21-authlib' },
  { minecraft: '1.20.5', id: '1.20.5-1.21-authlib' },
  { minecraft: '1.20', id: '1.20-authlib' },
  { minecraft: '1.15', id: '1.12-1.15-authlib' },
  { minecraft: '1.14', id: '1.12-1.15-authlib' },
  { minecraft: '1.13', id: '1.12-1.15-authlib' },
  { minecraft: '1.12', id: '1.12-1.15-authlib' },
  { minecraft: '1.8', id: '1.7.10-1.8-authlib' },
  { minecraft: '1.7.10', id: '1.7.10-1.8-authlib' },
  { minecraft: '1.7.2', id: '1_7_2_forge', canForge: true },
  { minecraft: '1.7.2', id: '1_7_2' },
  { minecraft: '1.6.4', id: '1_6_4_forge', canForge: true },
  { minecraft: '1.6.4', id: '1_6_4' },
  { minecraft: '1.2.5', id: '1_2_5' },
]

export async function findBuild(app: LauncherApp, minecraft: string): Promise<ElyByBuild | undefined> {
  const fetched = (await tryReadJson(getFile(app)))?.data
  const builds = isBuildList(fetched) ? fetched : builtinBuilds
  return builds.find((build) => build.minecraft === minecraft) ?? builds.find((build) => minecraft.startsWith(build.minecraft))
}

export async function refreshBuilds(app: LauncherApp, address = ELYBY_BUILDS): Promise<void> {
  if (!address) return
  const etag = (await tryReadJson(getFile(app)))?.etag
  const response = await app.fetch(address, { headers: etag ? { 'If-None-Match': etag } : {} })
  if (!response.ok) return
  await replaceFile(getFile(app), JSON.stringify({ etag: response.headers.get('etag'), data: await response.json() }))
}

const getFile = ({ appDataPath }: LauncherApp) => join(appDataPath, 'ely-authlib.cache.json')

/** Checks the ids, as they become part of the URLs from which code is downloaded and run. */
const isBuildList = (value: unknown): value is ElyByBuild[] =>
  Array.isArray(value) && value.every((build) => typeof build?.minecraft === 'string' && /^\w[\w.-]*$/.test(build.id))
