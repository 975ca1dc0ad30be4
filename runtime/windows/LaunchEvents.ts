/*
 * Narrows the launch service to listing its processes and listening to its events.
 */
import type { LaunchServiceEvents, LaunchServiceMethods } from '#shared/services/LaunchService'

export interface LaunchEvents extends Pick<LaunchServiceMethods, 'getProcesses'> {
  on<Name extends keyof LaunchServiceEvents>(event: Name, listener: (...args: LaunchServiceEvents[Name]) => void): unknown
}
