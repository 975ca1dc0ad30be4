/*
 * Sends real pointer and key events through xdotool to a running launcher, and checks that a quick
 * second click or a held key does not act on whatever has just appeared. Puppeteer reads where
 * elements are, and the clicks then go to those points of the screen. One launcher goes through
 * all scenes in order, so each scene has to close its dialogs and windows before the next. The
 * mods folder of the created instance carries over too, and the last listing includes files that
 * earlier scenes left.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import type { Display } from '../driver/display.ts'
import { journey } from '../driver/journey.ts'
import { createFabricMod } from '../support/createArchive.ts'
import { createModJar } from '../world/markets/createModJar.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { World } from '../world/World.ts'

/**
 * The names are in alphabetical order because the last check compares them with a sorted listing.
 */
const NAMES = ['amber', 'birch', 'cedar', 'daisy', 'ember']

/** Positions of the elements' centres on the screen, where xdotool clicks. */
const findPlaces = (page: Page, selector: string) =>
  page.$$eval(selector, (elements) =>
    elements.map((element) => {
      const { left, top, width, height } = element.getBoundingClientRect()
      // Adding the window's position turns page coordinates into screen coordinates. With the
      // window at x = 100, an element at left 20 and 31 wide gives 135.5, rounded to 136.
      return [screenX + left + width / 2, screenY + top + height / 2].map(Math.round) as [number, number]
    }),
  )

/**
 * The last argument is the mouse button, 1 for the left one. The delay is in milliseconds.
 */
const click = (display: Display, [x, y]: [number, number], times = 1, delay = 120) =>
  display.xdotool('mousemove', x, y, 'click', '--repeat', times, '--delay', delay, 1)

journey('a player clicks quickly, and gets what they have aimed at', async ({ home, display, start }) => {
  const world = await World.start()
  try {
    serveMarkets(
      world,
      await Promise.all(
        NAMES.map(async (id) => ({
          slug: id,
          title: id,
          versions: [{ number: '1', file: { name: `${id}.jar`, content: await createModJar({ id, version: '1' }) } }],
        })),
      ),
    )
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    const path = await launcher.call('InstanceService', 'createInstance', { name: 'Plain', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.11' } })
    const listMods = () => readdirSync(join(path, 'mods')).toSorted()
    const countGames = async () => (await page.$$('nav [role=listitem]')).length
    // Keys from xdotool go to the focused window, so the launcher must have the focus first.
    await page.waitForFunction(() => document.hasFocus())

    const games = await countGames()
    await (await page.waitForSelector('[aria-label="Create Game"]'))!.focus()
    // Return stays down for 1.2 s, so repeats of the key can reach the dialog that the first press
    // opens. None of them may create a game, which the unchanged count shows.
    await display.xdotool('keydown', 'Return', 'sleep', 1.2, 'keyup', 'Return')
    await page.waitForSelector('.v-dialog input')
    await page.keyboard.press('Escape')
    await page.waitForSelector('.v-dialog', { hidden: true })
    expect(await countGames()).toBe(games)

    // The second click of a double click lands outside the tour's box, which usually ends the tour.
    await click(display, (await findPlaces(page, '[aria-label="Help"]'))[0]!, 2, 400)
    await page.waitForSelector('.driver-popover-title')
    await page.keyboard.press('Escape')
    await page.waitForSelector('.driver-popover-title', { hidden: true })

    // The second click of a double click lands in the window that the first one opened.
    await page.evaluate(() => (window as any).windowController.openMultiplayerWindow())
    const multiplayer = await launcher.page(/multiplayer\.html/)
    await multiplayer.waitForFunction(() => document.hasFocus())
    // The title keeps a trace of any click that reaches this page, and can be read later.
    await multiplayer.evaluate(() => document.addEventListener('click', () => (document.title = 'clicked')))
    const [opener] = await findPlaces(page, 'nav [aria-label="Multiplayer"]')
    const [middle] = await findPlaces(multiplayer, 'body')
    // Moves the window so that its middle lies over the button that opens it. An opener at (50,
    // 300) and a middle at (400, 350) give a shift of (-350, -50), and "--" keeps such negative
    // numbers from being read as options.
    await display.xdotool('getactivewindow', 'windowmove', '--relative', '--', opener![0] - middle![0], opener![1] - middle![1])
    // The main window must be in front again, or the first click would already hit the other one.
    await page.evaluate(() => (window as any).windowController.focus())
    await page.waitForFunction(() => document.hasFocus())
    await click(display, opener!, 2, 400)
    await multiplayer.waitForFunction(() => document.hasFocus())
    // A stray click may arrive late, so the title is not read at once.
    await sleep(300)
    expect(await multiplayer.title()).not.toBe('clicked')
    await multiplayer.close()

    await page.locator('nav [aria-label="Plain"]').click()
    await page.locator('main ::-p-text(Mods)').click()
    await page.waitForSelector('#search-text-field')
    for (const version of ['1', '2']) writeFileSync(join(path, 'mods', `twice-${version}.jar`), await createFabricMod('twice', version))
    await page.locator('#left-pane [aria-label="twice"]').click()
    // The locator waits until the button is visible and no longer moves, so the position read next
    // is still right when it is clicked.
    await page.locator('#right-pane ::-p-aria([name="Delete"][role="button"])').hover()
    const [deletion] = await findPlaces(page, '#right-pane .text-error')
    await click(display, deletion!, 2)
    await expect.poll(listMods).toHaveLength(1)
    // The poll ends as soon as one file is left. The second look catches a deletion that comes
    // later.
    await sleep(500)
    expect(listMods()).toHaveLength(1)

    // A click on another mod and then on its button counts, even if a button at the same place was clicked shortly before.
    writeFileSync(join(path, 'mods/other.jar'), await createFabricMod('other'))
    await page.waitForSelector('#left-pane [aria-label="other"]')
    for (const name of ['twice', 'other']) {
      await click(display, (await findPlaces(page, `#left-pane [aria-label="${name}"]`))[0]!)
      await sleep(250)
      await click(display, (await findPlaces(page, '#right-pane .v-btn--variant-tonal'))[0]!)
      await sleep(750)
    }
    await expect.poll(listMods).toEqual(['other.jar.disabled', expect.stringMatching(/^twice.*disabled$/)])

    await page.evaluate(() => localStorage.setItem('mod-dense-view', 'true'))
    await page.reload()
    await page.locator('::-p-aria([name="Market"][role="tab"])').click()
    await page.waitForSelector('#left-pane .install')
    // All places are read before the first click, so the clicks go to fixed points even if the
    // list changes meanwhile.
    const places = (await findPlaces(page, '#left-pane .install')).slice(0, NAMES.length)
    // The first mod takes 5 s, so that the others already wait for it when the window closes, also on a busy machine.
    world.disturb(/amber\.jar/, { delay: 5000 })
    for (const place of places) await click(display, place)
    // The launcher finishes waiting installations after its window is closed.
    await display.xdotool('key', 'alt+F4')
    expect(await launcher.exited()).toBe(0)
    expect(listMods()).toEqual([...NAMES.map((name) => `${name}.jar`), expect.stringContaining('other'), expect.stringContaining('twice')])
  } finally {
    await world.close()
  }
})
