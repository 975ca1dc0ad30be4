import { join } from 'node:path'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import { resolveFabricLoaderVersion, resolveForgeVersion, resolveQuiltVersion } from '#shared/versions/loaderVersions'
import type { ResolvedLibrary } from '#shared/versions/ResolvedVersion'
import type { Logger } from '../../../core/logs/Logger.ts'
import type { PathResolver } from '../../../core/registry/keys.ts'
import { copyPassively } from '../../../files/copyPassively.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { exists } from '../../../files/presence.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'
import { LaunchPrecheck } from '../LaunchPrecheck.ts'
import { linkFolder } from './linkFolder.ts'

/** Links shared folders to the places where old versions, mod loaders and servers look for them. */
export function createAssetsLink(getPath: PathResolver, logger: Logger): LaunchMiddleware {
  const linkShared = (names: string[], target: string) => Promise.all(names.map((name) => linkFolder(getPath(name), join(target, name), logger)))

  return {
    name: 'link-assets',
    async onBeforeLaunch({ gameDirectory }, { side, version }) {
      if (side === 'client') {
        await LaunchPrecheck.linkAssets(new MinecraftFolder(getPath()), version, { gamePath: gameDirectory })
        if (!version.inheritances.at(-1)!.startsWith('1.4.')) return
        // Forge for 1.4 looks for libraries in the instance's folder, and for those without a Maven path in its subfolder `lib`.
        await linkShared([...(resolveForgeVersion(version) ? ['libraries'] : []), ...getLoaderFolders(version)], gameDirectory)
        for (const { download } of version.libraries) {
          if (download.path.includes('/')) continue
          await makeFolder(join(gameDirectory, 'lib'))
          await copyPassively(getPath('libraries', download.path), join(gameDirectory, 'lib', download.path))
        }
      } else {
        const server = join(gameDirectory, 'server')
        await linkShared([...getLoaderFolders(version), 'libraries', 'versions'], server)
        for (const name of SETTINGS_FOLDERS) {
          const folder = join(gameDirectory, name)
          // Mods need the folder `config`, and create it if it is missing. Most instances have none of the other folders.
          if (name === 'config' || (await exists(folder))) await linkFolder(folder, join(server, name), logger)
        }
      }
    },
  }
}

/** Folders in which a mod loader caches processed files. All instances share them. */
function getLoaderFolders(version: { libraries: ResolvedLibrary[] }): string[] {
  if (resolveFabricLoaderVersion(version)) return ['.fabric', '.mixin.out']
  return resolveQuiltVersion(version) ? ['.cache'] : []
}
