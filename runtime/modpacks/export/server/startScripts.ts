import type { ServerLaunchOption } from '../../../game/launch/LaunchOption.ts'
import { generateArgumentsServer } from '../../../game/launch/generateArgumentsServer.ts'

const quoteForShell = (word: string) => (/^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`)

/** Quotes a word for a batch file. It is parsed twice, by the command interpreter and by Java. */
function quoteForBatch(word: string): string {
  // In batch files, "%" starts a variable, even between quotes.
  const text = word.replaceAll('%', '%%')
  if (/^[\w@%+=:,.\\/-]+$/.test(text)) return text
  // Java treats a backslash as an escape character only before a quote.
  const quoted = `"${text.replace(/(\\*)("|$)/g, (_, slashes, quote) => slashes + slashes + (quote && '\\"'))}"`
  // The interpreter also counts escaped quotes. After one within the word, "&" would start another command.
  return word.includes('"') ? quoted.replace(/["&|<>^()]/g, '^$&') : quoted
}

/**
 * Separates the jars in a mod loader's lists as the script's system requires. The loader uses the separator of the system on
 * which it was installed.
 */
const joinJars = ({ extraJVMArgs, ...options }: ServerLaunchOption, delimiter: string): ServerLaunchOption => ({
  ...options,
  extraJVMArgs: extraJVMArgs?.map((word) => word.replace(/[:;](?=libraries\/)/g, delimiter)),
})

/** Creates the scripts that start an exported server. They change to their own folder first, so they can be called from anywhere. */
export function createStartScripts(options: ServerLaunchOption): Record<'server.bat' | 'server.sh', string> {
  const windows = generateArgumentsServer(joinJars(options, ';'), ';', '\\')
  const others = generateArgumentsServer(joinJars(options, ':'), ':', '/')
  const line = windows.map(quoteForBatch).join(' ')
  // The script is written in UTF-8, but Windows reads it in the console's code page.
  const codePage = /[^ -~]/.test(line) ? 'chcp 65001 >nul\r\n' : ''
  return {
    // Unlike `cd`, `pushd` supports network paths. `pause` keeps the window open after an error, so that the user can read it.
    'server.bat': `@echo off\r\npushd "%~dp0"\r\n${codePage}${line}\r\nif errorlevel 1 pause\r\npopd\r\n`,
    'server.sh': `#!/bin/sh\ncd "$(dirname "$0")" || exit 1\nexec ${others.map(quoteForShell).join(' ')}\n`,
  }
}
