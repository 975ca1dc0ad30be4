import { join } from 'node:path'
import { test } from 'vitest'
import { type Display, startDisplay } from './display.ts'
import { Home } from './Home.ts'
import { Launcher, type LauncherOptions } from './Launcher.ts'

/** Folder for screenshots and the launchers' output of failed journeys. */
const TRACES = join(import.meta.dirname, '../../dist/failed')

/** Options for starting a launcher in a journey. `home` is another user's home folder; by default, it is the journey's own. */
type StartOptions = Omit<LauncherOptions, 'home' | 'display'> & { home?: Home }

interface Journey {
  display: Display
  /** Home folder for the journey's launchers, empty at first. */
  home: Home
  /** Starts a launcher, which is ended after the journey. */
  start(options?: StartOptions): Promise<Launcher>
}

/** A test of the whole program, with its own virtual screen and home folder. */
export const journey = test.extend<Journey>({
  display: async ({}, use) => {
    const display = await startDisplay()
    await use(display)
    await display.close()
  },
  home: async ({}, use) => {
    const home = await Home.create()
    await use(home)
    await home.remove()
  },
  start: async ({ display, home, task }, use) => {
    const launchers: Launcher[] = []
    await use(async (options) => {
      const launcher = await Launcher.start({ home, display: display.name, ...options })
      launchers.push(launcher)
      return launcher
    })
    if (!task.result?.errors?.length) return
    const folder = join(TRACES, task.name, `try ${(task.result.retryCount ?? 0) + 1}`)
    for (const [index, launcher] of launchers.entries()) {
      console.error(launcher.output)
      await launcher.leaveTraces(join(folder, `launcher ${index + 1}`))
    }
  },
})
