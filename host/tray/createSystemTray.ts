import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmod, readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { createInterface } from 'node:readline'
import pngToIco from 'png-to-ico'
import type { Tray, TrayOptions } from '../DesktopHost.ts'

const SEPARATOR = '<SEPARATOR>'

/**
 * Shows an icon in the notification area of Windows or the menu bar of macOS, with a program from the package `systray2` that
 * reads and writes one JSON record per line. The package's own code prefers a program of that name in the current folder, and
 * ends the launcher when the program ends.
 */
export async function createSystemTray(options: TrayOptions): Promise<Tray | undefined> {
  let current = options
  const child = spawn(await findProgram(), { windowsHide: true, stdio: ['pipe', 'pipe', 'ignore'] })
  // Without a desktop, the program for the icon exits, and the launcher has no tray icon.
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
      // Updates of the icon run one after another. Otherwise, one that reads its image slowly could overwrite a newer one.
      updated = updated.then(async () => {
        const menu = await describe(wanted)
        send({ type: 'update-menu', menu })
        // "update-menu" does not change existing entries.
        for (const item of menu.items) if (item.title !== SEPARATOR) send({ type: 'update-item', item, seq_id: -1 })
      })
    },
    destroy: () => send({ type: 'exit' }),
  }
}

async function findProgram(): Promise<string> {
  const name = process.platform === 'win32' ? 'tray_windows_release.exe' : 'tray_darwin_release'
  const program = createRequire(import.meta.url).resolve(`systray2/traybin/${name}`)
  // The tray program in the package is not executable. In a read-only folder, this was already corrected when the launcher was
  // packed.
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
