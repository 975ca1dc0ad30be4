import type { ServerLaunchOption } from '../../../game/launch/LaunchOption.ts'
import { generateArgumentsServer } from '../../../game/launch/generateArgumentsServer.ts'

const quoteForShell = (word: string) => (/^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`)

/** In a batch file, "%" begins a variable, also inside quotes. */
const quoteForBatch = (word: string) => {
  const text = word.replaceAll('%', '%%')
  return /^[\w@%+=:,.\\/-]+$/.test(text) ? text : `"${text.replaceAll('"', '\\"')}"`
}

/** The lists of jars that Java gets from a mod loader are written for the system that installed it. */
const joinJars = ({ extraJVMArgs, ...options }: ServerLaunchOption, delimiter: string): ServerLaunchOption => ({
  ...options,
  extraJVMArgs: extraJVMArgs?.map((word) => word.replace(/[:;](?=libraries\/)/g, delimiter)),
})

/** The scripts that start a server. They go to their own folder first, so it does not matter from where they are called. */
export function createStartScripts(options: ServerLaunchOption): Record<'server.bat' | 'server.sh', string> {
  const windows = generateArgumentsServer(joinJars(options, ';'), ';', '\\')
  const others = generateArgumentsServer(joinJars(options, ':'), ':', '/')
  return {
    'server.bat': `@echo off\r\ncd /d "%~dp0"\r\n${windows.map(quoteForBatch).join(' ')}\r\n`,
    'server.sh': `#!/bin/sh\ncd "$(dirname "$0")" || exit 1\nexec ${others.map(quoteForShell).join(' ')}\n`,
  }
}
