/*
 * Starts the launcher with an empty DISPLAY and reads from its output the display and the cookie
 * file that it made. Without the cookie the display refuses access. With it, the test finds the
 * window again after a move of the games, and closes it. The socket and the cookie file then have
 * to be gone.
 */
import { existsSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { createHands } from '../driver/display.ts'
import { journey } from '../driver/journey.ts'

journey(
  'where there is no screen, the launcher makes one for its owner alone, which outlives a move of the games and ends with the launcher',
  async ({ home, start }) => {
    await home.skipSetup({ locale: 'en' })
    const launcher = await start({ env: { DISPLAY: '' } })
    await launcher.page()
    const [, display, number, cookie] = /x11vnc -display (:(\d+)) -auth (\S+)/.exec(launcher.output)!
    await expect(createHands(display)('getmouselocation')).rejects.toThrow('Authorization required')
    // The mask 0o077 keeps the bits of the group and of others: mode 0o600 gives 0, while 0o640
    // would give 0o040.
    expect((await stat(cookie)).mode & 0o077).toBe(0)
    // The launcher exits during this call, so an answer may not arrive. The exit code below
    // decides instead.
    launcher.call('BaseService', 'migrate', { destination: home.path('elsewhere') }).catch(() => {})
    expect(await launcher.exited()).toBe(0)

    // In this pattern [^]* also matches line breaks, so the boot has to be logged somewhere after
    // the move.
    await expect.poll(() => readFile(join(home.data, 'logs/main.log'), 'utf8')).toMatch(/Move [^]*App booted/)
    const xdotool = createHands(display, cookie)
    const findWindow = () => xdotool('search', '--onlyvisible', '--name', '^Ostrel Launcher')
    // A search without a match makes xdotool fail, which counts as an empty answer here, so that
    // the poll goes on.
    await expect.poll(() => findWindow().catch(() => '')).not.toBe('')
    // The window may appear before the window manager is ready.
    await vi.waitFor(async () => xdotool('windowactivate', '--sync', await findWindow(), 'key', 'alt+F4'), 60_000)
    await expect.poll(() => [`/tmp/.X11-unix/X${number}`, cookie].filter(existsSync)).toEqual([])
  },
)
