import { delimiter as systemDelimiter, sep } from 'node:path'
import { memoryArguments, unshiftPrependCommand } from './commandLine.ts'
import type { ServerLaunchOption } from './LaunchOption.ts'
import { getLogArgument } from './safeLog.ts'

/**
 * Creates the command line of a server.
 * @param delimiter character between the entries of the class path
 * @param separator character between the folders of a path. Start scripts are also written for other systems
 */
export function generateArgumentsServer(options: ServerLaunchOption, delimiter = systemDelimiter, separator: string = sep): string[] {
  const translate = (path: string) => path.replaceAll(sep, separator)
  const { javaPath, log, extraJVMArgs = [] } = options
  const command = [javaPath, ...memoryArguments(options), ...(log ? [getLogArgument(log)] : []), ...extraJVMArgs]
  if (options.classPath?.length) command.push('-cp', options.classPath.map(translate).join(delimiter))
  if (options.serverExectuableJarPath) command.push('-jar', translate(options.serverExectuableJarPath))
  else if (options.mainClass) command.push(options.mainClass)
  command.push(...(options.extraMCArgs ?? []))
  if (options.nogui) command.push('nogui')
  unshiftPrependCommand(command, options.prependCommand)
  return command
}
