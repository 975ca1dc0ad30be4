import { isElyByAccount } from '#shared/accounts/isElyByAccount'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'
import { LaunchService } from '../LaunchService.ts'
import { ElyByService } from './ElyByService.ts'

/** Shows Ely.by's skins in the game to players with an account of Ely.by. */
export async function elyByPlugin({ registry }: LauncherApp) {
  const launchService = await registry.get(LaunchService)
  launchService.registerMiddleware(createAuthlibReplacement(() => registry.getOrCreate(ElyByService)))
}

export function createAuthlibReplacement(getService: () => Promise<Pick<ElyByService, 'installAuthlib'>>): LaunchMiddleware {
  return {
    name: 'elyby',
    async onBeforeLaunch({ user, disableElyByAuthlib }, { side, version }) {
      if (side !== 'client' || disableElyByAuthlib || !isElyByAccount(user?.authority)) return
      const { libraries, minecraftVersion } = version
      const position = libraries.findIndex(({ groupId, artifactId }) => groupId === 'com.mojang' && artifactId === 'authlib')
      const own = libraries[position]
      const patched = own && (await (await getService()).installAuthlib(minecraftVersion))
      // Ely.by lists some builds for versions that need another major version of authlib. The game would not start with them.
      if (patched && getMajor(patched.version) === getMajor(own.version)) libraries[position] = patched
    },
  }
}

const getMajor = (version: string) => version.split('.')[0]
