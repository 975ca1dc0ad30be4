/*
 * Keeps two game version ids, a release and a snapshot, in memory and hands them out.
 * `setLatestMinecraft` replaces the pair.
 */
import { VersionMetadataServiceKey } from '#shared/services/keys'
import type { VersionMetadataServiceMethods } from '#shared/services/VersionMetadataService'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'

@ExposeServiceKey(VersionMetadataServiceKey)
export class VersionMetadataService extends AbstractService implements VersionMetadataServiceMethods {
  /**
   * Both ids have a start value, so the getters have an answer even before the first
   * `setLatestMinecraft`.
   */
  #release = '1.21.8'
  #snapshot = '21w37a'

  constructor(@Inject(LauncherAppKey) app: LauncherApp) {
    super(app)
  }

  getLatestRelease() {
    return this.#release
  }

  getLatestSnapshot() {
    return this.#snapshot
  }

  /**
   * Gives the same id as `getLatestRelease`, but as a promise.
   */
  async getLatestMinecraftRelease() {
    return this.#release
  }

  async setLatestMinecraft(release: string, snapshot: string) {
    this.#release = release
    this.#snapshot = snapshot
  }
}
