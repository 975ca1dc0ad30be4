import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmod, readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { createInterface } from 'node:readline'
import pngToIco from 'png-to-ico'
import type { Tray, TrayOptions } from '../DesktopHost.ts'

const SEPARATOR = '<SEPARATOR>'

/**
 * The icon in the notification area of Windows, or in the menu bar of macOS, held by a small program that reads and writes
 * a record in each line. The code that comes with it is not used: it prefers a program of that name in the current folder,
 * and ends the launcher when the program has ended.
 */
export async function createSystemTray(options: TrayOptions): Promise<Tray | undefined> {
  let current = options
  const child = spawn(await findProgram(), { windowsHide: true, stdio: ['pipe', 'pipe', 'ignore'] })
  // Without a desktop the program ends, and the launcher does without an icon.
  child.stdin.on('error', () => {})
  const send = (record: object) => void child.stdin.write(`${JSON.stringify(record)}\n`)
  const lines = createInterface(child.stdout)
  const isReady = await Promise.race([
    once(lines, 'line').then(() => true),
    once(child, 'exit').then(
      () => false,
      () => false,
    ),
  ])
  if (!isReady) return undefined

  lines.on('line', (line) => {
    const entry = current.menu[JSON.parse(line).__id - 1]
    if (entry && entry !== 'separator') entry.onClick()
  })
  send(await describe(current))
  let updated = Promise.resolve()
  return {
    update(changes) {
      const wanted = (current = { ...current, ...changes })
      // One after another, or an icon that takes longer to read would bring back the texts that came with it.
      updated = updated.then(async () => {
        const menu = await describe(wanted)
        send({ type: 'update-menu', menu })
        // That leaves the entries as they are.
        for (const item of menu.items) if (item.title !== SEPARATOR) send({ type: 'update-item', item, seq_id: -1 })
      })
    },
    destroy: () => send({ type: 'exit' }),
  }
}

async function findProgram(): Promise<string> {
  const name = process.platform === 'win32' ? 'tray_windows_release.exe' : 'tray_darwin_release'
  const program = createRequire(import.meta.url).resolve(`systray2/traybin/${name}`)
  // It is published without the right to run. In a folder that cannot be changed, the packer has seen to that.
  if (process.platform !== 'win32') await chmod(program, 0o755).catch(() => {})
  return program
}

async function describe({ icon, tooltip, menu }: TrayOptions) {
  const picture = await readFile(icon)
  const items = menu.map((entry, index) => ({
    __id: index + 1,
    ...(entry === 'separator' ? { title: SEPARATOR } : { title: entry.label, enabled: entry.enabled ?? true }),
  }))
  return { icon: (process.platform === 'win32' ? await pngToIco(picture) : picture).toString('base64'), tooltip, items }
}
