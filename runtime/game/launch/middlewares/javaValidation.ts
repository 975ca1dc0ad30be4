import { LaunchException } from '#shared/exceptions/Exception'
import { hasFailed } from '#shared/launch/hasFailed'
import { JavaPathState } from '#shared/services/JavaService'
import { JavaServiceKey } from '#shared/services/keys'
import type { FindService } from '../../../core/services/findService.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Finds out whether the Java of the launch can run at all: before it only by its file, as to run it takes time. */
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
      // One that is broken is then installed anew, or asked about, at the next start.
      if (hasFailed(exit)) await (await findService(JavaServiceKey)).refreshLocalJava()
    },
  }
}
