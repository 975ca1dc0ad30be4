import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { formatCommand, formatDesktopEntry } from './desktopEntry.ts'
import { getProgramCommand } from './programCommand.ts'
import { runProgram } from './runProgram.ts'

/** The program that opens the addresses of a scheme, as the user's system knows it. */
interface SchemeRegistration {
  /** Whether such addresses open this very program. */
  isSet(): Promise<boolean>
  /** @returns whether the system has taken it over */
  set(): Promise<boolean>
}

/**
 * @param title the name of the program that the user sees
 * @param windowClass the name by which the desktop knows the program's windows
 */
export function getSchemeRegistration(scheme: string, title: string, windowClass: string): SchemeRegistration {
  if (process.platform === 'linux') return createDesktopEntry(scheme, title, windowClass)
  if (process.platform === 'win32') return createRegistryEntry(scheme, title)
  // macOS reads the schemes of a program from its bundle, when it is installed.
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
    // The entry is here for links; a menu entry is the user's business.
    NoDisplay: 'true',
  })
  return {
    async isSet() {
      const read = (path: string) => readFile(path, 'utf8').catch(() => '')
      // Where `xdg-mime` keeps it. This is asked at every start, and to run a program for it would hold up the windows.
      const choices = await read(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'mimeapps.list'))
      // The program may have been moved since.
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
