import { readFile } from 'node:fs/promises'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { AssetsReport, DiagnoseServiceMethods, VersionIssue } from '#shared/services/DiagnoseService'
import { DiagnoseServiceKey } from '#shared/services/keys'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { kResourceWorker, type ResourceWorker } from '../../resources/ResourceWorker.ts'
import { getAssetIndex } from '../versions/getAssetIndex.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { diagnoseAssetIndex, diagnoseAssets, diagnoseJar, diagnoseLibraries, diagnoseLogConfig } from './diagnoseVersion.ts'

@ExposeServiceKey(DiagnoseServiceKey)
export class DiagnoseService extends AbstractService implements DiagnoseServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kResourceWorker) private readonly worker: ResourceWorker,
  ) {
    super(app)
  }

  async diagnoseLibraries(version: ResolvedVersion) {
    this.log(`Diagnose for version ${version.id} libraries`)
    return diagnoseLibraries(version, this.#folder, { checksum: this.worker.checksum })
  }

  async diagnoseAssetIndex(version: ResolvedVersion): Promise<VersionIssue | undefined> {
    this.log(`Diagnose for version ${version.id} assets index`)
    const issue = await diagnoseAssetIndex(version, this.#folder, true, { checksum: this.worker.checksum })
    return issue && { ...issue, version: version.id }
  }

  async diagnoseAssets(version: ResolvedVersion, strict = false): Promise<AssetsReport> {
    this.log(`Diagnose for version ${version.id} assets`)
    const index = await this.diagnoseAssetIndex(version)
    if (index) return { index, assets: [] }

    const { checksum } = this.worker
    const file = getAssetIndex(this.#folder, version)
    try {
      const { objects } = JSON.parse(await readFile(file, 'utf-8'))
      const logConfig = await diagnoseLogConfig(version, this.#folder, { checksum })
      return { assets: [...logConfig, ...(await diagnoseAssets(objects, this.#folder, { checksum, strict }))] }
    } catch {
      const expectedChecksum = version.assetIndex?.sha1 || version.assets
      const hint = 'The asset index file is missing'
      const missing = { type: 'missing', role: 'assetIndex', file, expectedChecksum, receivedChecksum: '', hint } as const
      return { index: { ...missing, version: version.id }, assets: [] }
    }
  }

  async diagnoseJar(version: ResolvedVersion, side: LaunchSide = 'client') {
    this.log(`Diagnose for version ${version.id} jar`)
    return diagnoseJar(version, this.#folder, { checksum: this.worker.checksum, side })
  }

  /** Finds nothing until the launcher can install Forge and NeoForge, which leave such profiles behind. */
  async diagnoseProfile() {
    return undefined
  }

  get #folder() {
    return new MinecraftFolder(this.getPath())
  }
}
