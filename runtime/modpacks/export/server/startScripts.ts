import type { ServerLaunchOption } from '../../../game/launch/LaunchOption.ts'
import { generateArgumentsServer } from '../../../game/launch/generateArgumentsServer.ts'

const quoteForShell = (word: string) => (/^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`)

/** A word is read twice: by the command interpreter, and then by Java. */
function quoteForBatch(word: string): string {
  // "%" begins a variable, also inside quotes.
  const text = word.replaceAll('%', '%%')
  if (/^[\w@%+=:,.\\/-]+$/.test(text)) return text
  // To Java, a backslash means something only before a quote.
  const quoted = `"${text.replace(/(\\*)("|$)/g, (_, slashes, quote) => slashes + slashes + (quote && '\\"'))}"`
  // To the interpreter every quote counts, and behind one in the word "&" would begin another command.
  return word.includes('"') ? quoted.replace(/["&|<>^()]/g, '^$&') : quoted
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
  const line = windows.map(quoteForBatch).join(' ')
  // The file is written in UTF-8, and would be read in the console's code page.
  const codePage = /[^ -~]/.test(line) ? 'chcp 65001 >nul\r\n' : ''
  return {
    // Other than "cd", it also leads to the folders of other machines. A window that closes at once takes along why.
    'server.bat': `@echo off\r\npushd "%~dp0"\r\n${codePage}${line}\r\nif errorlevel 1 pause\r\npopd\r\n`,
    'server.sh': `#!/bin/sh\ncd "$(dirname "$0")" || exit 1\nexec ${others.map(quoteForShell).join(' ')}\n`,
  }
}
