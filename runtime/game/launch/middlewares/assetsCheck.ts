import { LaunchException } from '#shared/exceptions/Exception'
import { hasFailed } from '#shared/launch/hasFailed'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { DiagnoseServiceKey, InstallServiceKey } from '#shared/services/keys'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { PathResolver } from '../../../core/registry/keys.ts'
import type { FindService } from '../../../core/services/findService.ts'
import { missing } from '../../../files/presence.ts'
import { open } from '../../../files/zip.ts'
import { getGameJar } from '../../versions/getGameJar.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Installs missing files before a launch. After a crash, it checks all files, and replaces the damaged ones. */
export function createAssetsCheck(getPath: PathResolver, findService: FindService): LaunchMiddleware {
  async function installMissing({ side }: LaunchRequest, version: ResolvedVersion) {
    const folder = new MinecraftFolder(getPath())
    const { client: logging } = version.logging ?? {}
    const files = version.libraries.map(({ download }) => folder.getLibraryByPath(download.path))
    if (logging) files.push(folder.getLogConfig(logging.file.id))
    // Only check that the files exist, as reading them takes long. Users also change the game's jar by hand to add old mods.
    const [isJarMissing, ...areMissing] = await Promise.all([getGameJar(folder, version, side), ...files].map(missing))
    const installService = await findService(InstallServiceKey)
    await Promise.all([isJarMissing && installService.installMinecraftJar(version.id, side), areMissing.includes(true) && repair(version)])
  }

  /** Compares the digests of all libraries and assets, and installs damaged ones again. */
  async function repair(version: ResolvedVersion) {
    const [diagnoseService, installService] = await Promise.all([findService(DiagnoseServiceKey), findService(InstallServiceKey)])
    const libraries = await diagnoseService.diagnoseLibraries(version)
    if (libraries.length)
      await installService.installLibraries(
        libraries.map(({ library }) => library),
        version.id,
      )
    const { index, assets } = await diagnoseService.diagnoseAssets(version, true)
    if (index || assets.length) await installService.installAssetsForVersion(version.id)
  }

  /** Installs the game's jar again if it is no valid archive. Other changes may be intended. */
  async function repairJar(version: ResolvedVersion) {
    const isCut = await open(getGameJar(new MinecraftFolder(getPath()), version)).then(
      (archive) => archive.close(),
      ({ name }: Error) => name === 'InvalidZipFile',
    )
    if (isCut) await (await findService(InstallServiceKey)).installMinecraftJar(version.id, 'client')
  }

  return {
    name: 'check-assets',
    async onBeforeLaunch(request, { side, version }) {
      if (side !== 'client') return
      if (!request.skipAssetsCheck) await installMissing(request, version)
      for (const library of version.libraries) {
        if (library.isNative) continue
        library.download.path ||= library.path
        if (!library.download.path) {
          throw new LaunchException({ type: 'launchBadVersion', version: version.id }, JSON.stringify(library))
        }
      }
    },
    async onAfterLaunch(exit, { side, version }) {
      if (side === 'client' && hasFailed(exit)) await Promise.all([repairJar(version), repair(version)])
    },
  }
}
