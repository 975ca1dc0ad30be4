/*
 * Hooks into the start of a launch and passes a client's version and options to the native files
 * check.
 */
import type { PathResolver } from '../../../core/registry/keys.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'
import { LaunchPrecheck } from '../LaunchPrecheck.ts'

/** Unpacks the game's native files before a launch. */
export function createNativesCheck(getPath: PathResolver): LaunchMiddleware {
  return {
    name: 'check-natives',
    async onBeforeLaunch(_request, payload) {
      if (payload.side === 'client') {
        // Awaited, so a failed check also rejects this hook.
        await LaunchPrecheck.checkNatives(new MinecraftFolder(getPath()), payload.version, payload.options)
      }
    },
  }
}
