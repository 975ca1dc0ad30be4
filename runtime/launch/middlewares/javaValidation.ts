/*
 * Asks the Java service about the path of the launch and stops the launch if that Java is missing
 * or may not be run.
 */
import { LaunchException } from '#shared/exceptions/Exception'
import { JavaPathState, type JavaServiceMethods } from '#shared/services/JavaService'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Finds out whether the Java of the launch can run at all. */
export function createJavaValidation(javaService: Pick<JavaServiceMethods, 'validateJavaPath'>): LaunchMiddleware {
  return {
    name: 'java-validation',
    async onBeforeLaunch({ java: javaPath = '' }) {
      try {
        const state = await javaService.validateJavaPath(javaPath)
        if (state === JavaPathState.Missing) throw new LaunchException({ type: 'launchInvalidJavaPath', javaPath })
        if (state === JavaPathState.NoPermission) throw new LaunchException({ type: 'launchJavaNoPermission', javaPath })
      } catch (cause) {
        // Both throws above land here too, as does a failure of the service itself, so callers
        // meet one type and find the reason in the cause.
        throw new LaunchException({ type: 'launchNoProperJava', javaPath }, 'Cannot launch without a valid java', { cause })
      }
    },
  }
}
