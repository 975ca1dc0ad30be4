import { InternalError } from '#shared/exceptions/AnyError'
import { readJson } from '#shared/network/readJson'
import type { AuthlibInjectorServiceMethods } from '#shared/services/AuthlibInjectorService'
import { AuthlibInjectorServiceKey } from '#shared/services/keys'
import type { Settings } from '#shared/state/Settings'
import { joinSignals } from '#shared/util/joinSignals'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../core/services/Lock.ts'
import { CancelledError } from '../../core/tasks/BaseTask.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { validateSha256 } from '../../files/checksum.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { getApiSets } from '../../network/download/mirrors.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { AUTHLIB_INJECTOR } from '../../network/services.ts'
import { LibraryInfo } from '../versions/libraries.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'

/** Latest version of authlib-injector, the agent with which the game uses other authentication servers. */
interface Release {
  version: string
  download_url: string
  checksums: { sha256: string }
}

/** Maven group and artifact of authlib-injector in the libraries folder. */
const AUTHLIB_ORG_NAME = 'org.vestil:authlibinjector'

/** Timeout for the request of authlib-injector's latest version, in ms. Short, as the launch waits for it. */
const RELEASE_TIMEOUT = 10_000
/** Like `RELEASE_TIMEOUT`, when an older authlib-injector is installed: the launch can use the older one. */
const UPDATE_TIMEOUT = 3000
const CANCEL_TIMEOUT = 3000

@ExposeServiceKey(AuthlibInjectorServiceKey)
export class AuthlibInjectorService extends AbstractService implements AuthlibInjectorServiceMethods {
  #abort?: AbortController

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kSettings) private readonly settings: Settings,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kDownloadOptions) private readonly downloadOptions: DownloadOptions,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(app)
  }

  @Lock('authlib-injector')
  async getOrInstallAuthlibInjector() {
    const { signal } = (this.#abort = new AbortController())
    try {
      const release = await this.#fetchRelease(signal)
      const jar = await this.#install(release, signal)
      // Save the release only after its installation: if the next request fails, the launch uses this version.
      await replaceFile(this.#cacheFile, JSON.stringify(release))
      return jar
    } catch (error) {
      if (error instanceof CancelledError) throw error
      const known = await this.#readRelease()
      if (!known) throw error
      this.warn('Use the last known version of the agent', error)
      return this.#install(known, signal)
    }
  }

  async abortAuthlibInjectorInstall() {
    this.#abort?.abort()
  }

  async isAuthlibInjectorReady() {
    const release = await this.#readRelease()
    return !!release && isWhole(this.#getJar(release), release)
  }

  get #cacheFile() {
    return this.getPath('authlib-injection.json')
  }

  #getJar({ version }: Release) {
    const { path } = LibraryInfo.resolve(`${AUTHLIB_ORG_NAME}:${version}`)
    return new MinecraftFolder(this.getPath()).getLibraryByPath(path)
  }

  async #fetchRelease(signal: AbortSignal): Promise<Release> {
    const limit = joinSignals(signal, AbortSignal.timeout((await this.isAuthlibInjectorReady()) ? UPDATE_TIMEOUT : RELEASE_TIMEOUT))
    const url = `${AUTHLIB_INJECTOR}/artifact/latest.json`
    const release = await readJson(await this.app.fetch(url, { signal: limit }), url)
    if (isRelease(release)) return release
    throw new InternalError('AuthlibInjectorReleaseError', `What ${url} gives is no version of the agent`)
  }

  /** The release of authlib-injector that was saved after the last successful install. */
  async #readRelease(): Promise<Release | undefined> {
    const release = await tryReadJson(this.#cacheFile)
    return isRelease(release) ? release : undefined
  }

  async #install(release: Release, signal: AbortSignal): Promise<string> {
    if (signal.aborted) throw new InternalError('AbortError', 'The authlib injector installation is aborted by user.')
    const destination = this.#getJar(release)
    // No task without a download: the user's list of tasks would get a new entry at every launch.
    if (await isWhole(destination, release)) return destination
    const download = new DownloadTask({
      ...this.downloadOptions,
      url: this.#getUrls(release),
      validator: { algorithm: 'sha256', hash: release.checksums.sha256 },
      destination,
    })
    signal.addEventListener('abort', () => download.cancel(CANCEL_TIMEOUT))
    await this.submit(download.setName('installAuthlibInjector'))
    return destination
  }

  #getUrls({ download_url: official }: Release): string[] {
    const { pathname } = new URL(official)
    const path = pathname.startsWith('/mirrors') ? pathname : `/mirrors/authlib-injector${pathname}`
    const mirrors = getApiSets(this.settings).map(({ url }) => new URL(path, url).href)
    return mirrors.includes(official) ? mirrors : [official, ...mirrors]
  }
}

const isWhole = (jar: string, { checksums }: Release) => validateSha256(jar, checksums.sha256.toLowerCase())

/** A release must have a digest, as the agent's code runs within the game. */
function isRelease(value: unknown): value is Release {
  const { version, download_url: url, checksums } = Object(value)
  return !!version && typeof version === 'string' && URL.canParse(url) && /^[\da-f]{64}$/i.test(checksums?.sha256)
}
