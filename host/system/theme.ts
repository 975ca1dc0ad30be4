import { runProgram } from './runProgram.ts'

const WINDOWS_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize'

/** Whether the system shows dark colours, asked of the system itself: no page is there yet that could tell. */
export async function isSystemDark(): Promise<boolean> {
  switch (process.platform) {
    case 'win32':
      return /0x0\s*$/.test((await runProgram('reg', ['query', WINDOWS_KEY, '/v', 'AppsUseLightTheme'])).output)
    case 'darwin':
      return (await runProgram('defaults', ['read', '-g', 'AppleInterfaceStyle'])).output === 'Dark'
    default:
      return (await runProgram('gsettings', ['get', 'org.gnome.desktop.interface', 'color-scheme'])).output.includes('dark')
  }
}
