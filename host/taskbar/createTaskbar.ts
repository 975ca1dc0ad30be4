import { createLauncherEntry } from './createLauncherEntry.ts'
import { createWindowsTaskbar } from './createWindowsTaskbar.ts'
import type { Taskbar } from './Taskbar.ts'

const noTaskbar: Taskbar = { setProgress() {}, flash() {} }

/**
 * @param windowClass the name by which the desktop groups the program's windows
 * @param pid the process that shows the windows
 */
export function createTaskbar(windowClass: string, pid: number): Taskbar {
  if (process.platform === 'linux') return createLauncherEntry(windowClass)
  if (process.platform === 'win32') return createWindowsTaskbar(pid)
  return noTaskbar
}
