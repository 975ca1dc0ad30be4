import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DesktopHost, DesktopWindow } from '#host/DesktopHost'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { getAppRoot } from './apps/appFolders.ts'

/** Delay before position and size are saved, in ms. All changes during that time are saved together. */
const WRITE_DELAY = 1000

/** Position and size of a window. For a maximized window, those before it was maximized. */
interface WindowGeometry {
  /** Width in pixels, or -1 if unknown. */
  width: number
  height: number
  /** Position in pixels. Null lets the system choose it. */
  x: number | null
  y: number | null
  maximized: boolean
}

/** Saves the position and size of a window in a file. Each window of a launcher app has its own. */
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

  // The disposer is not registered in `track`: one for each window would keep all closed windows in memory.
  app.registryDisposer(() => (timer ? write() : writing))

  return {
    async getConfig() {
      geometry = parseGeometry(await readFile(file, 'utf8').catch(() => ''))
      if (!(await isOnDisplay(geometry, app.host))) Object.assign(geometry, { x: null, y: null })
      return geometry
    },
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

/** Maximum width and height, in pixels. With larger values from a damaged file, the browser may take minutes to draw the window. */
const MAX_LENGTH = 8192

const isLength = (value: unknown): value is number => typeof value === 'number' && value <= MAX_LENGTH

/** Reads a window's position and size from the content of its file. Invalid values count as unknown. */
function parseGeometry(content: string): WindowGeometry {
  let stored: Partial<Record<keyof WindowGeometry, unknown>> = {}
  try {
    stored = JSON.parse(content) ?? {}
  } catch {
    // This is the first start, or the file is incomplete.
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

/** Whether a window is completely on one of the displays. On a display that was unplugged, the user could not reach it. */
async function isOnDisplay({ x, y, width, height }: WindowGeometry, host: DesktopHost): Promise<boolean> {
  if (x === null || y === null) return false
  // Displays are only requested if there is a position: Windows and macOS may start a program for this, while the window waits.
  const displays = await host.getDisplays()
  return displays.some((display) => x >= display.x && y >= display.y && x + width <= display.x + display.width && y + height <= display.y + display.height)
}

/** @param stored saved width or height, or -1 or 0 if there is none */
export const getLength = (stored: number, fallback: number, min: number) => Math.max(min, stored > 0 ? stored : fallback)
