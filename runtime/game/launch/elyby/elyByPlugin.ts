import { isElyByAccount } from '#shared/accounts/isElyByAccount'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'
import { LaunchService } from '../LaunchService.ts'
import { ElyByService } from './ElyByService.ts'

/** Shows players of Ely.by the skins that they and others have there. */
export async function elyByPlugin({ registry }: LauncherApp) {
  const launchService = await registry.get(LaunchService)
  launchService.registerMiddleware(createAuthlibReplacement(() => registry.getOrCreate(ElyByService)))
}

/** Puts the build of Ely.by in the place of the game's own library for accounts. */
export function createAuthlibReplacement(getService: () => Promise<Pick<ElyByService, 'installAuthlib'>>): LaunchMiddleware {
  return {
    name: 'elyby',
    async onBeforeLaunch({ user, disableElyByAuthlib }, { side, version }) {
      if (side !== 'client' || disableElyByAuthlib || !isElyByAccount(user?.authority)) return
      const { libraries, minecraftVersion } = version
      const position = libraries.findIndex(({ groupId, artifactId }) => groupId === 'com.mojang' && artifactId === 'authlib')
      const own = libraries[position]
      const patched = own && (await (await getService()).installAuthlib(minecraftVersion))
      // Some builds are said to be for versions whose own library has other methods. The game would not start with them.
      if (patched && getMajor(patched.version) === getMajor(own.version)) libraries[position] = patched
    },
  }
}

const getMajor = (version: string) => version.split('.')[0]
