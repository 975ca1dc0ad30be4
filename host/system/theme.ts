import { runProgram } from './runProgram.ts'

/**
 * Timeout for asking the system for its colours, in ms. The first window waits for it, and its page reports the colours itself a
 * moment later.
 */
const PATIENCE = 1500
const WINDOWS_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize'

/** Whether the system shows dark colours. Asks the system directly, as there is no page yet that could tell. */
export async function isSystemDark(): Promise<boolean> {
  const ask = async (program: string, ...args: string[]) => (await runProgram(program, args, { limit: PATIENCE })).output
  switch (process.platform) {
    case 'win32':
      return /0x0\s*$/.test(await ask('reg', 'query', WINDOWS_KEY, '/v', 'AppsUseLightTheme'))
    case 'darwin':
      return (await ask('defaults', 'read', '-g', 'AppleInterfaceStyle')) === 'Dark'
    default:
      return (await ask('gsettings', 'get', 'org.gnome.desktop.interface', 'color-scheme')).includes('dark')
  }
}
