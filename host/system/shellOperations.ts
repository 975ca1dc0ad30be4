import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DesktopShellOperations } from '../DesktopHost.ts'
import { runProgram } from './runProgram.ts'
import { getSessionBus } from './sessionBus.ts'
import { writeShortcut } from './shortcuts.ts'

/** Time, in ms, within which the system's program reports that it cannot open something. On success it may run much longer. */
const REFUSAL_TIME = 1000

export const shellOperations: DesktopShellOperations = {
  async showItemInFolder(path) {
    if (process.platform === 'win32') await startExplorer('/select,', path)
    else if (process.platform === 'darwin') await runProgram('open', ['-R', path])
    else if (!(await showInFileManager(path))) await openWithSystem(dirname(path))
  },
  async openPath(path) {
    if (process.platform !== 'win32') return openWithSystem(path)
    // PowerShell, which `openWithSystem` uses, would run "mods.bat" instead of opening the folder "mods" beside it.
    await startExplorer('', path)
    return ''
  },
  async openExternal(url) {
    const problem = await openWithSystem(url)
    if (problem) throw new Error(problem)
  },
  writeShortcut,
}

/** Opens a file, folder or URL with the system's program for it. Resolves with an error message, or an empty text. */
async function openWithSystem(target: string): Promise<string> {
  const { default: open } = await import('open')
  const child = await open(target)
  // On Windows, the program that opens it has already ended.
  if (child.exitCode === null) await Promise.race([once(child, 'exit'), sleep(REFUSAL_TIME)])
  return child.exitCode ? `The system cannot open ${target}` : ''
}

/** Explorer understands neither "/" in a path, nor quotes around the whole argument, as Node would write them. */
async function startExplorer(option: string, path: string) {
  // File names cannot contain quotes. A quote in the path could add further arguments.
  const order = `${option}"${resolve(path).replaceAll('"', '')}"`
  // Explorer may show the window in this very process, which must then be neither hidden nor ended with the launcher.
  const child = spawn('explorer.exe', [order], { windowsVerbatimArguments: true, detached: true, stdio: 'ignore' })
  child.unref()
  await once(child, 'spawn')
}

async function showInFileManager(path: string): Promise<boolean> {
  const bus = await getSessionBus()
  if (!bus) return false
  const { Message } = await import('@jellybrick/dbus-next')
  const name = 'org.freedesktop.FileManager1'
  const request = new Message({
    destination: name,
    path: '/org/freedesktop/FileManager1',
    interface: name,
    member: 'ShowItems',
    signature: 'ass',
    body: [[pathToFileURL(path).href], ''],
  })
  return bus.call(request).then(
    () => true,
    () => false,
  )
}
