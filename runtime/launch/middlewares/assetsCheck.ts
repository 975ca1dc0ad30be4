/*
 * Prepares the files of a client launch before the game starts. It asks the diagnose service what
 * is wrong on disk, lets the install service fetch what is missing, and then makes sure that each
 * non-native library has a download path. That last step writes into the version object of the
 * payload, so whatever uses the same object afterwards sees the filled path.
 */
import { LaunchException } from '#shared/exceptions/Exception'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { DiagnoseServiceKey, InstallServiceKey } from '#shared/services/keys'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { FindService } from '../../services/findService.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Brings back the game's jar and the libraries where they are missing. */
export function createAssetsCheck(findService: FindService): LaunchMiddleware {
  async function installMissing({ side }: LaunchRequest, version: ResolvedVersion) {
    const [diagnoseService, installService] = await Promise.all([findService(DiagnoseServiceKey), findService(InstallServiceKey)])
    const [jar, libraries] = await Promise.all([
      diagnoseService.diagnoseJar(version, side),
      diagnoseService.diagnoseLibraries(version),
    ])
    const installs: Promise<void>[] = []
    // A changed jar may be changed on purpose: old mods are put into it by hand.
    if (jar?.type === 'missing') installs.push(installService.installMinecraftJar(version.id, side))
    // One missing library gets all reported ones installed: a missing with b corrupted installs
    // both, while b corrupted alone installs nothing.
    if (libraries.some(({ type }) => type === 'missing')) {
      const broken = libraries.map(({ library }) => library)
      installs.push(installService.installLibraries(broken, version.id))
    }
    await Promise.all(installs)
  }

  return {
    name: 'check-assets',
    async onBeforeLaunch(request, { side, version }) {
      if (side !== 'client') return
      if (!request.skipAssetsCheck) await installMissing(request, version)
      // Runs even when skipAssetsCheck is set, since it needs no look at the disk.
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
