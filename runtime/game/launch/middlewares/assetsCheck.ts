import { LaunchException } from '#shared/exceptions/Exception'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import type { InstallServiceMethods } from '#shared/services/InstallService'
import { DiagnoseServiceKey, InstallServiceKey } from '#shared/services/keys'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { PathResolver } from '../../../core/registry/keys.ts'
import type { FindService } from '../../../core/services/findService.ts'
import { missing } from '../../../files/presence.ts'
import { getGameJar } from '../../versions/getGameJar.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Brings back the game's jar and the libraries where they are missing. */
export function createAssetsCheck(getPath: PathResolver, findService: FindService): LaunchMiddleware {
  async function installMissing({ side }: LaunchRequest, version: ResolvedVersion) {
    const folder = new MinecraftFolder(getPath())
    const libraries = version.libraries.map(({ download }) => folder.getLibraryByPath(download.path))
    // Only whether they are there: to read them all takes longer than Java takes to start. Besides, a changed jar may be
    // changed on purpose, since old mods are put into it by hand.
    const [isJarMissing, ...areMissing] = await Promise.all([getGameJar(folder, version, side), ...libraries].map(missing))
    const installService = await findService(InstallServiceKey)
    await Promise.all([
      isJarMissing && installService.installMinecraftJar(version.id, side),
      areMissing.includes(true) && installBroken(installService, version),
    ])
  }

  /** Something has to be fetched anyway, so damaged libraries are looked for, too. */
  async function installBroken(installService: InstallServiceMethods, version: ResolvedVersion) {
    const diagnoseService = await findService(DiagnoseServiceKey)
    const issues = await diagnoseService.diagnoseLibraries(version)
    const broken = issues.map(({ library }) => library)
    await installService.installLibraries(broken, version.id)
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
  }
}
