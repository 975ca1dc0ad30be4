import type { Rectangle } from '../DesktopHost.ts'
import { runAppleScript, runPowerShell } from './runProgram.ts'

const WINDOWS_SCRIPT = `
Add-Type -AssemblyName System.Windows.Forms
$displays = [Windows.Forms.Screen]::AllScreens | ForEach-Object {
  @{ x = $_.Bounds.X; y = $_.Bounds.Y; width = $_.Bounds.Width; height = $_.Bounds.Height }
}
ConvertTo-Json @($displays)`

/** macOS counts y upwards from the lower edge of the first display. Window bounds count downwards from its upper edge. */
const MAC_SCRIPT = `
function run() {
  ObjC.import('AppKit')
  const frames = $.NSScreen.screens.js.map((screen) => screen.frame)
  return JSON.stringify(frames.map(({ origin, size }) => ({
    x: origin.x,
    y: frames[0].size.height - origin.y - size.height,
    width: size.width,
    height: size.height,
  })))
}`

/** Bounds of the displays on Windows and macOS; empty if the system does not tell. */
export async function getDisplays(): Promise<Rectangle[]> {
  const { output } = await (process.platform === 'darwin' ? runAppleScript(MAC_SCRIPT) : runPowerShell(WINDOWS_SCRIPT))
  try {
    return JSON.parse(output)
  } catch {
    return []
  }
}
