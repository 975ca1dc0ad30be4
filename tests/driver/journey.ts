import { join } from 'node:path'
import { test } from 'vitest'
import { type Display, startDisplay } from './display.ts'
import { Home } from './Home.ts'
import { Launcher, type LauncherOptions } from './Launcher.ts'

/** Where failed journeys leave pictures of the windows, and what the launchers have written. */
const TRACES = join(import.meta.dirname, '../../dist/failed')

/** `home`: that of another user at the same screen. */
type StartOptions = Omit<LauncherOptions, 'home' | 'display'> & { home?: Home }

interface Journey {
  display: Display
  /** The home folder on which the launcher runs; empty at first. */
  home: Home
  /** Starts the launcher; all of them end with the journey. */
  start(options?: StartOptions): Promise<Launcher>
}

/** A test of the whole program, by a user with a screen and a home folder of their own. */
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
