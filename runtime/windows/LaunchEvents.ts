import type { LaunchServiceEvents, LaunchServiceMethods } from '#shared/services/LaunchService'

/** What the windows need of the service that starts games. */
export interface LaunchEvents extends Pick<LaunchServiceMethods, 'getProcesses'> {
  on<Name extends keyof LaunchServiceEvents>(event: Name, listener: (...args: LaunchServiceEvents[Name]) => void): unknown
}
