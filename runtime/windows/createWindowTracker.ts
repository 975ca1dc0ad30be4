import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DesktopHost, DesktopWindow } from '#host/DesktopHost'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { getAppRoot } from './apps/appFolders.ts'

/** How long a burst of moves and resizes is gathered before it is written. */
const WRITE_DELAY = 1000

/** Where a window was and how large; as a maximized window it returns to this place. */
interface WindowGeometry {
  /** -1 when unknown. */
  width: number
  height: number
  /** Null leaves the place to the system. */
  x: number | null
  y: number | null
  maximized: boolean
}

/** Remembers the place of one window of a launcher app in a file of its own. */
export function createWindowTracker(app: LauncherApp, role: 'app-manager' | 'monitor', manifest: LauncherAppManifest) {
  const isBuiltin = manifest === app.builtinAppManifest
  const folder = isBuiltin ? app.appDataPath : getAppRoot(app, manifest.url)
  const file = join(folder, `${role}-window-config.json`)
  let geometry = parseGeometry('')
  let timer: NodeJS.Timeout | undefined
  let writing = Promise.resolve()

  function write() {
    clearTimeout(timer)
    timer = undefined
    return (writing = writeFile(file, JSON.stringify(geometry)))
  }

  function writeSoon() {
    timer ??= setTimeout(write, WRITE_DELAY)
  }

  // Outside of `track`, or it would keep every window that was ever open.
  app.registryDisposer(() => (timer ? write() : writing))

  return {
    async getConfig() {
      geometry = parseGeometry(await readFile(file, 'utf8').catch(() => ''))
      if (!(await isOnDisplay(geometry, app.host))) Object.assign(geometry, { x: null, y: null })
      return geometry
    },
    /** Keeps the file up to date as long as the window is open. */
    track(window: DesktopWindow) {
      window.on('bounds-changed', async () => {
        const bounds = await window.getBounds()
        if (window.isDestroyed() || window.isMaximized() || window.isMinimized() || window.isFullScreen()) return
        Object.assign(geometry, bounds)
        writeSoon()
      })
      for (const event of ['maximize', 'unmaximize'] as const) {
        window.on(event, () => {
          geometry.maximized = window.isMaximized()
          writeSoon()
        })
      }
    },
  }
}

/** No display is larger. With a damaged file, the browser would draw for minutes, or for ever, before it shows the window. */
const MAX_LENGTH = 8192

const isLength = (value: unknown): value is number => typeof value === 'number' && value <= MAX_LENGTH

/** Reads what a geometry file holds; whatever is damaged counts as unknown. */
function parseGeometry(content: string): WindowGeometry {
  let stored: Partial<Record<keyof WindowGeometry, unknown>> = {}
  try {
    stored = JSON.parse(content) ?? {}
  } catch {
    // The first start, or a file that was cut off.
  }
  const { width, height, x, y, maximized } = stored
  return {
    width: isLength(width) ? width : -1,
    height: isLength(height) ? height : -1,
    x: typeof x === 'number' ? x : null,
    y: typeof y === 'number' ? y : null,
    maximized: !!maximized,
  }
}

/** Whether a window lies wholly on one of the displays: one that was unplugged would keep it out of reach. */
async function isOnDisplay({ x, y, width, height }: WindowGeometry, host: DesktopHost): Promise<boolean> {
  if (x === null || y === null) return false
  // Asked only now: Windows and macOS start a program for it, and the window waits.
  const displays = await host.getDisplays()
  return displays.some((display) => x >= display.x && y >= display.y && x + width <= display.x + display.width && y + height <= display.y + display.height)
}

/** @param stored the remembered length, -1 or 0 when there is none */
export const getLength = (stored: number, fallback: number, min: number) => Math.max(min, stored > 0 ? stored : fallback)
