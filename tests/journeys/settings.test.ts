/*
 * Sets options for all games, overrides some of them for one game, and compares the command line
 * and environment of the launched game with the expected mix. A script that the launcher puts
 * before the game's command records both. The launch is repeated after a restart, so the second
 * result depends on what was stored. In between, the page of the game is left with unsaved input,
 * which has to be saved first.
 */
import { readFile, rm, writeFile } from 'node:fs/promises'
import type { Page } from 'puppeteer-core'
import { expect, vi } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { press } from '../driver/rows.ts'
import { click } from '../driver/versionPickers.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

/**
 * The selector matches while the button is not busy, so the click waits for running work to end.
 * The text tells a game to install from one to launch.
 */
const play = (page: Page, text: string) => page.locator(`#launch-button[aria-busy=false] ::-p-text(${text})`).click()

async function addVariable(page: Page, name: string, value: string) {
  await press(page, 'Add')
  // Keys typed before the new row has the focus would go elsewhere.
  await page.waitForFunction(() => document.activeElement?.getAttribute('aria-label') === 'Key')
  await page.keyboard.type(name)
  await page.keyboard.press('Tab')
  await page.keyboard.type(value)
  await page.keyboard.press('Enter')
}

journey('games start as it is set for all of them, but for what one has of its own', async ({ home, display, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world, ['ready', 'hang'])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    // Script that starts the game for the launcher, and records the game's command line and environment.
    const [recorder, record] = [home.path('recorder.sh'), home.path('record.txt')]
    // The record is written under another name and then renamed, so that a reader does not find
    // half of it. The first line is the command, and the others are the variables. With `exec`,
    // the game takes over the process of the script and keeps its pid.
    await writeFile(recorder, `#!/bin/sh\n{ echo "$@"; env; } > '${record}.new'; mv '${record}.new' '${record}'\nexec "$@"\n`, { mode: 0o755 })

    // A search without a match fails, so an empty string means that no window is visible.
    const findWindow = () => display.xdotool('search', '--onlyvisible', '--name', '^Ostrel Launcher').catch(() => '')
    const launcher = await start({ world })
    const page = await launcher.page()
    const fill = (label: string, text: string) => launcher.fill(label, text)
    await play(page, 'Install')
    await click(page, 'link', 'Global Settings')
    await press(page, 'Manual')
    await fill('Minimum Memory', '128')
    await fill('Maximum Memory', '256')
    await fill('Prepend Command', recorder)
    await fill('JVM Options', '-Dof=all  -Dtwo=blanks')
    await fill('Minecraft Options', '--of all')
    await addVariable(page, 'SHARED', 'all')
    await addVariable(page, 'CHANGED', 'all')
    await click(page, 'combobox', 'Presets')
    await page.locator('.v-menu ::-p-text(1280×720)').click()

    await page.locator('.side-bar [aria-label="Minecraft"]').click()
    await press(page, 'Base Settings')
    // All loaders are offered for a game that has none yet.
    await page.waitForSelector('::-p-aria([name="Fabric"][role="combobox"])')
    await answerFileDialogs(page, home.path('no-java'))
    await press(page, 'Import Java From File')
    await launcher.see('This Java does not work')
    await press(page, 'Close')
    await fill('Maximum Memory', '300')
    await fill('JVM Options', '-Dof=one')
    await fill('Minecraft Options', '--of one')
    await addVariable(page, 'CHANGED', 'one')
    // Resets the game's own Minecraft options, so that the global ones apply.
    const reset = '::-p-xpath(//div[contains(text(), "Minecraft Options")]//button)'
    // The click is repeated, as the new variable may move the button just before it.
    await vi.waitFor(
      async () => {
        // The button stands for options of the game's own, so the wait ends when it is gone. An
        // attempt that leaves it there throws, and the next one follows after 500 ms.
        await (await page.$(reset))?.click()
        if (await page.$(reset)) throw new Error('The game still has options of its own')
      },
      { timeout: 60_000, interval: 500 },
    )
    await fill('Profile Name', 'Mine')

    /** Launches the game, checks its command line and environment, and stops it. */
    async function playOnce(launcher: Launcher) {
      await play(await launcher.page(), 'Launch')
      // Reading fails until the script has renamed its record, and is repeated until then.
      const [command, ...variables] = (await vi.waitFor(() => readFile(record, 'utf8'), 60_000)).split('\n')
      const words = ['-Xms128M', '-Xmx300M', '-Dof=one', '--of', 'all', '--height', '720', '--width', '1280']
      // The filter keeps every word that starts with -Xm, -Dof= or -Dtwo=, not just the expected
      // ones. A global -Xmx256M or -Dtwo=blanks beside the game's own values would thus fail the
      // comparison, which also checks the order.
      expect(command!.split(' ').filter((word) => words.includes(word) || /^-Xm|-D(of|two)=/.test(word))).toEqual(words)
      expect(variables).toEqual(expect.arrayContaining(['SHARED=all', 'CHANGED=one']))
      await expect.poll(findWindow, { message: 'the launcher hides' }).toBe('')
      const [pid] = await launcher.call('LaunchService', 'getProcesses')
      await launcher.call('LaunchService', 'kill', pid)
      await expect.poll(findWindow).not.toBe('')
      // Otherwise the next launch would be checked against this record.
      await rm(record)
    }
    await playOnce(launcher)

    // The launcher changed the instance while the game ran. The page keeps the unsaved input, and asks before it is left.
    await page.locator('nav ::-p-text(Saves)').click()
    // The first attempt to leave is refused, and the page shakes instead.
    await page.waitForSelector('.shaking')
    await press(page, 'Save')
    await page.waitForSelector('.side-bar [aria-label="Mine"]')
    await press(page, 'Base Settings')
    await page.waitForFunction(() => location.hash.startsWith('#/home'))

    await launcher.quit()
    await playOnce(await start({ world }))
  } finally {
    await world.close()
  }
})
