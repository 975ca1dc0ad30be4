/*
 * Reports which files of an installed version are missing or damaged. The methods for libraries,
 * asset index, assets and jar hand a resolved version to the check functions, together with the
 * game folder and the checksum function of the resource worker. The assets depend on the index,
 * which is checked first because it lists them. Installer output is found by version id instead,
 * through the install profiles stored for that version and its parents.
 */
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
import { readInstallProfile, readMadeDigests } from '../install/forge/installedProfile.ts'
import { getAssetIndex } from '../versions/getAssetIndex.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import { diagnoseInstall } from './diagnoseInstall.ts'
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
    // The check fills in the game version. Callers get the id that they asked about instead, such
    // as "loader" rather than "1.20.1".
    return issue && { ...issue, version: version.id }
  }

  /**
   * Unless strict is set, an asset whose size is right counts as intact without being read. A
   * changed file of the same size is then not noticed.
   */
  async diagnoseAssets(version: ResolvedVersion, strict = false): Promise<AssetsReport> {
    this.log(`Diagnose for version ${version.id} assets`)
    const index = await this.diagnoseAssetIndex(version)
    // A damaged index cannot tell which assets are needed, so none are reported until it is
    // repaired.
    if (index) return { index, assets: [] }

    const { checksum } = this.worker
    const file = getAssetIndex(this.#folder, version)
    try {
      // A version that names no index needs no objects, but its log configuration is still
      // checked.
      const { objects } = version.assetIndex || version.assets ? JSON.parse(await readFile(file, 'utf-8')) : { objects: {} }
      const logConfig = await diagnoseLogConfig(version, this.#folder, { checksum })
      return { assets: [...logConfig, ...(await diagnoseAssets(objects, this.#folder, { checksum, strict }))] }
    } catch {
      // An index without a digest gets here if it is not valid JSON, as the check before only
      // looks at whether it is empty. Its name then stands in for the checksum.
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

  /**
   * Returns the first report that matters, starting at the version itself, or undefined if no
   * profile is found or all of them are fine. After an unfinished install, the report is returned
   * even if its list of issues is empty.
   */
  async diagnoseProfile(versionId: string, side: LaunchSide = 'client', path = this.getPath()) {
    const folder = new MinecraftFolder(path)
    // Also check the versions that this one inherits from: OptiFine may be installed on Forge.
    const chain = await Version.resolveDependency(folder, versionId).catch(() => [])
    // If the chain cannot be resolved, the version itself is still checked.
    for (const id of [versionId, ...chain.map(({ inheritsFrom }) => inheritsFrom).filter((parent) => parent !== undefined)]) {
      const found = await readInstallProfile(folder, id, side)
      if (!found) continue
      const { isFinished } = found
      const report = await diagnoseInstall(found.profile, folder, { side, isFinished, checksum: this.worker.checksum })
      // After an interrupted install, a generated file without a published digest may be incomplete although it looks intact.
      if (!isFinished) return report
      // A generated file is also intact if another version of the loader has generated it again, with other bytes.
      const known = report.issues.length > 0 ? await readMadeDigests(folder) : undefined
      // Ignore the mappings of the game's code: only the installer's processors need them, not the game.
      const issues = report.issues.filter(({ file, receivedChecksum }) => !file.endsWith('mappings.tsrg') && !known?.has(receivedChecksum))
      // Without issues left, the loop goes on to the parent, whose own install may be damaged.
      if (issues.length > 0) return { ...report, issues }
    }
  }

  get #folder() {
    return new MinecraftFolder(this.getPath())
  }
}
