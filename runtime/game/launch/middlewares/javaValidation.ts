import { LaunchException } from '#shared/exceptions/Exception'
import { hasFailed } from '#shared/launch/hasFailed'
import { JavaPathState } from '#shared/services/JavaService'
import { JavaServiceKey } from '#shared/services/keys'
import type { FindService } from '../../../core/services/findService.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Checks the Java of a launch. Before the launch it only checks the file, as running Java takes time. */
export function createJavaValidation(findService: FindService): LaunchMiddleware {
  return {
    name: 'java-validation',
    async onBeforeLaunch({ java: javaPath = '' }) {
      try {
        const javaService = await findService(JavaServiceKey)
        const state = await javaService.validateJavaPath(javaPath)
        if (state === JavaPathState.Missing) throw new LaunchException({ type: 'launchInvalidJavaPath', javaPath })
        if (state === JavaPathState.NoPermission) throw new LaunchException({ type: 'launchJavaNoPermission', javaPath })
      } catch (cause) {
        throw new LaunchException({ type: 'launchNoProperJava', javaPath }, 'Cannot launch without a valid java', { cause })
      }
    },
    async onAfterLaunch(exit) {
      // A broken Java is marked as invalid. The next launch then installs one, or asks the user.
      if (hasFailed(exit)) await (await findService(JavaServiceKey)).refreshLocalJava()
    },
  }
}
