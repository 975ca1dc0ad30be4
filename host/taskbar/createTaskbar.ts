import { createLauncherEntry } from './createLauncherEntry.ts'
import { createWindowsTaskbar } from './createWindowsTaskbar.ts'

/** The program's place on the taskbar or dock, as far as the system lets programs change it. */
export interface Taskbar {
  /** @param progress a part of 1; below 0 there is nothing to show */
  setProgress(progress: number): void
  /** Asks for the user's attention, or no longer. */
  flash(on: boolean): void
}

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
