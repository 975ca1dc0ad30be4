import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { VersionServiceKey } from '#shared/services/keys'
import type { VersionServiceMethods } from '#shared/services/VersionService'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LauncherApp } from '../app/LauncherApp.ts'
import { AnyError } from '../errors/AnyError.ts'
import { readdirIfPresent } from '../files/presence.ts'
import { Inject } from '../registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../registry/keys.ts'
import { AbstractService } from '../services/AbstractService.ts'
import { ExposeServiceKey } from '../services/ExposeServiceKey.ts'
import { MinecraftFolder } from './MinecraftFolder.ts'
import { Version } from './Version.ts'

/** Looks at a version that has just been read, and may change it. */
export type VersionResolver = (version: ResolvedVersion) => Promise<void> | void

@ExposeServiceKey(VersionServiceKey)
export class VersionService
  extends AbstractService
  implements Pick<VersionServiceMethods, 'resolveLocalVersion' | 'resolveServerVersion'>
{
  readonly #resolvers: VersionResolver[] = []

  /** Adds a look at every version that is read. A property, so that pages cannot call it. */
  readonly registerResolver = (resolver: VersionResolver) => void this.#resolvers.push(resolver)

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
  ) {
    super(app)
  }

  async resolveLocalVersion(id: string, root = this.getPath()): Promise<ResolvedVersion> {
    const version = await Version.parse(root, id).catch(this.#addFiles)
    for (const resolver of this.#resolvers) {
      try {
        await resolver(version)
      } catch (cause) {
        this.error(new AnyError('VersionResolverError', `An error occurred during post resolve version ${id}`, { cause }))
      }
    }
    // Its records stay open to change: the hooks of a launch replace libraries in their list.
    return Object.freeze(version)
  }

  async resolveServerVersion(id: string): Promise<ResolvedServerVersion> {
    const profile = JSON.parse(await readFile(new MinecraftFolder(this.getPath()).getVersionServerJson(id), 'utf-8'))
    return {
      id: profile.id,
      minecraftVersion: profile.inheritsFrom || profile.id,
      mainClass: profile.mainClass,
      jar: profile.jar,
      libraries: Version.resolveLibraries(profile.libraries ?? []),
      arguments: { jvm: profile.arguments?.jvm ?? [], game: profile.arguments?.game ?? [] },
    }
  }

  /** What is in the folder of a version without its file tells what went wrong with it. */
  async #addFiles(error: Error & { path?: string }): Promise<never> {
    if (error.name !== 'MissingVersionJson') throw error
    const files = error.path ? await readdirIfPresent(dirname(error.path)).catch(() => []) : []
    throw Object.assign(error, { files })
  }
}
