import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DesktopShellOperations } from '../DesktopHost.ts'
import { runProgram } from './runProgram.ts'
import { getSessionBus } from './sessionBus.ts'
import { writeShortcut } from './shortcuts.ts'

/** How soon a program that cannot open something says so. The others may run as long as what they have opened. */
const REFUSAL_TIME = 1000

export const shellOperations: DesktopShellOperations = {
  async showItemInFolder(path) {
    if (process.platform === 'win32') await startExplorer('/select,', path)
    else if (process.platform === 'darwin') await runProgram('open', ['-R', path])
    else if (!(await showInFileManager(path))) await openWithSystem(dirname(path))
  },
  async openPath(path) {
    if (process.platform !== 'win32') return openWithSystem(path)
    // PowerShell, which opens all else, would run a program that lies beside a folder and has its name, such as "mods.bat".
    await startExplorer('', path)
    return ''
  },
  async openExternal(url) {
    const problem = await openWithSystem(url)
    if (problem) throw new Error(problem)
  },
  writeShortcut,
}

/** Hands a path or an address to the program that the user has chosen for it. */
async function openWithSystem(target: string): Promise<string> {
  const { default: open } = await import('open')
  const child = await open(target)
  // On Windows, the program has ended by now.
  if (child.exitCode === null) await Promise.race([once(child, 'exit'), sleep(REFUSAL_TIME)])
  return child.exitCode ? `The system cannot open ${target}` : ''
}

/** Explorer understands neither "/" in a path, nor quotes around the whole word, as Node would write them. */
async function startExplorer(option: string, path: string) {
  // No file has a quote in its name, and what follows one would be further orders.
  const order = `${option}"${resolve(path).replaceAll('"', '')}"`
  // The window may belong to this very process, which must then be neither hidden nor ended with the launcher.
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
