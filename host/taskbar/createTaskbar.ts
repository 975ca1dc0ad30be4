import { createLauncherEntry } from './createLauncherEntry.ts'
import { createWindowsTaskbar } from './createWindowsTaskbar.ts'
import type { Taskbar } from './Taskbar.ts'

const noTaskbar: Taskbar = { setProgress() {}, flash() {} }

/**
 * Creates the access to the launcher's entry in the taskbar or dock.
 * @param windowClass name by which the desktop groups the launcher's windows
 * @param pid process that shows the windows
 */
export function createTaskbar(windowClass: string, pid: number): Taskbar {
  if (process.platform === 'linux') return createLauncherEntry(windowClass)
  if (process.platform === 'win32') return createWindowsTaskbar(pid)
  return noTaskbar
}
