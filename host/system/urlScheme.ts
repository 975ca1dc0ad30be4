import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { formatCommand, formatDesktopEntry } from './desktopEntry.ts'
import { getProgramCommand } from './programCommand.ts'
import { runProgram } from './runProgram.ts'

/** The system's entry for the program that opens a URL scheme. */
interface SchemeRegistration {
  /** Whether the launcher opens URLs of the scheme. */
  isSet(): Promise<boolean>
  /**
   * Makes the launcher open URLs of the scheme.
   * @returns whether the system has accepted the change
   */
  set(): Promise<boolean>
}

/**
 * The system's setting for which program opens URLs of a scheme.
 * @param title name of the launcher that users see
 * @param windowClass name by which the desktop groups the launcher's windows
 */
export function getSchemeRegistration(scheme: string, title: string, windowClass: string): SchemeRegistration {
  if (process.platform === 'linux') return createDesktopEntry(scheme, title, windowClass)
  if (process.platform === 'win32') return createRegistryEntry(scheme, title)
  // On macOS, the schemes are listed in the app bundle.
  return { isSet: async () => false, set: async () => false }
}

function createDesktopEntry(scheme: string, title: string, windowClass: string): SchemeRegistration {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const name = `${windowClass}.desktop`
  const type = `x-scheme-handler/${scheme}`
  const content = formatDesktopEntry({
    Name: title,
    Exec: `${formatCommand(getProgramCommand())} %u`,
    StartupWMClass: windowClass,
    MimeType: `${type};`,
    // The entry is only for links, and not shown in the desktop's menu. The user can add the launcher there.
    NoDisplay: 'true',
  })
  return {
    async isSet() {
      const read = (path: string) => readFile(path, 'utf8').catch(() => '')
      // Reads the file of `xdg-mime` directly: running that program at each start would delay the windows.
      const choices = await read(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'mimeapps.list'))
      // The content must match as well: the launcher may have been moved since the entry was written.
      return choices.split('\n').includes(`${type}=${name}`) && (await read(join(folder, name))) === content
    },
    async set() {
      await mkdir(folder, { recursive: true })
      await writeFile(join(folder, name), content)
      return (await runProgram('xdg-mime', ['default', name, type])).code === 0
    },
  }
}

function createRegistryEntry(scheme: string, title: string): SchemeRegistration {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  const commandKey = `${key}\\shell\\open\\command`
  const command = [...getProgramCommand(), '%1'].map((part) => `"${part}"`).join(' ')
  const add = async (...args: string[]) => (await runProgram('reg', ['add', ...args, '/f'])).code === 0
  return {
    isSet: async () => (await runProgram('reg', ['query', commandKey, '/ve'])).output.includes(command),
    set: async () => (await add(key, '/ve', '/d', title)) && (await add(key, '/v', 'URL Protocol', '/d', '')) && (await add(commandKey, '/ve', '/d', command)),
  }
}
