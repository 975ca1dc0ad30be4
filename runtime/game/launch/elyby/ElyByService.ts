import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { relative } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { ElyByServiceMethods } from '#shared/services/ElyByService'
import { ElyByServiceKey } from '#shared/services/keys'
import type { ResolvedLibrary } from '#shared/versions/ResolvedVersion'
import { joinErrors } from '../../../core/errors/joinErrors.ts'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { Inject } from '../../../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../../../core/registry/keys.ts'
import { AbstractService } from '../../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../../core/services/Lock.ts'
import { requireString } from '../../../core/services/requireArgument.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { tryReadJson } from '../../../files/tryReadJson.ts'
import { open, readEntry, walkEntriesGenerator } from '../../../files/zip.ts'
import { ELYBY_SITE } from '../../../network/services.ts'
import { kResourceWorker, type ResourceWorker } from '../../../resources/ResourceWorker.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { findBuild, refreshBuilds } from './elyByBuilds.ts'

/** Entry of `ely-authlib.json` for one version of the game. */
interface InstalledLibrary {
  /** Path of the library's jar, relative to the game data folder. */
  path: string
  sha1: string
  /** Version of the library, not of the game. */
  version: string
}

const ATTEMPTS = 3

/** Timeout for all attempts to download Ely.by's library together, in ms. Short, as the game also starts without it. */
const PATIENCE = 10_000

/** Matches the name of the library's jar, and finds its version. The version becomes part of a path. */
const JAR_NAME = /^[^-]+-(\d[\w.]*)(-.*)?\.jar$/

/** Installs Ely.by's builds of the game's library authlib. Players of Ely.by need them to see skins. */
@ExposeServiceKey(ElyByServiceKey)
export class ElyByService extends AbstractService implements ElyByServiceMethods {
  readonly #list = this.getAppDataPath('ely-authlib.json')

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kResourceWorker) private readonly worker: ResourceWorker,
  ) {
    super(app)
    refreshBuilds(app).catch((cause) => this.warn('Failed to init elyby authlib', cause))
  }

  /** Installs Ely.by's library for a version of the game. Undefined if there is none. */
  @Lock('elyby-authlib')
  async installAuthlib(minecraft: string): Promise<ResolvedLibrary | undefined> {
    requireString(minecraft)
    const installed = await this.#findInstalled(minecraft)
    if (installed) return installed
    const build = await findBuild(this.app, minecraft)
    return build && this.#install(minecraft, `${ELYBY_SITE}/minecraft/system/${build.id}.zip`)
  }

  async #findInstalled(minecraft: string): Promise<ResolvedLibrary | undefined> {
    const { version, sha1 } = (await this.#readList())[minecraft] ?? {}
    if (!version || !sha1 || !JAR_NAME.test(`authlib-${version}.jar`)) return undefined
    const file = this.#getFile(version)
    const isIntact = (await this.worker.checksum(file, 'sha1').catch(() => undefined)) === sha1
    return isIntact ? describeLibrary(version, sha1, (await stat(file)).size) : undefined
  }

  async #install(minecraft: string, url: string): Promise<ResolvedLibrary> {
    const errors: unknown[] = []
    const limit = AbortSignal.timeout(PATIENCE)
    for (let attempt = 1; attempt <= ATTEMPTS && !limit.aborted; attempt++) {
      try {
        const { version, content } = await this.#download(url, limit)
        const [file, sha1] = [this.#getFile(version), createHash('sha1').update(content).digest('hex')]
        await replaceFile(file, content)
        const entry: InstalledLibrary = { path: relative(this.getPath(), file), sha1, version }
        await replaceFile(this.#list, JSON.stringify({ ...(await this.#readList()), [minecraft]: entry }, null, 4))
        return describeLibrary(version, sha1, content.length)
      } catch (error) {
        this.warn('Failed to download authlib', error)
        errors.push(error)
      }
    }
    throw joinErrors(errors)
  }

  /** Returns the first jar in the downloaded archive. */
  async #download(url: string, signal: AbortSignal): Promise<{ version: string; content: Buffer }> {
    const response = await this.app.fetch(url, { signal })
    if (response.status === 404) throw new InternalError('ElyAuthlibNotFoundError', 'Failed to download authlib', {}, { url })
    // No digests of these builds are published, so they may only be downloaded over HTTPS.
    if (!response.ok || !response.url.startsWith('https:')) {
      throw new InternalError('ElyAuthlibInstallError', `${response.url} answers with status ${response.status}`, {}, { url })
    }
    const archive = await open(Buffer.from(await response.arrayBuffer()))
    for await (const entry of walkEntriesGenerator(archive)) {
      const [, version] = JAR_NAME.exec(entry.fileName.split('/').at(-1)!) ?? []
      if (version) return { version, content: await readEntry(archive, entry) }
    }
    throw new InternalError('ElyAuthlibInstallError', `There is no library in ${url}`, {}, { url })
  }

  async #readList(): Promise<Record<string, Partial<InstalledLibrary>>> {
    return Object(await tryReadJson(this.#list))
  }

  #getFile(version: string) {
    return new MinecraftFolder(this.getPath()).getLibraryByPath(resolveLibrary(version).path)
  }
}

const resolveLibrary = (version: string) => LibraryInfo.resolve(`com.mojang:authlib:${version}:elyby`)

function describeLibrary(version: string, sha1: string, size: number): ResolvedLibrary {
  const library = resolveLibrary(version)
  return { ...library, download: { url: '', path: library.path, sha1, size }, isNative: false }
}
