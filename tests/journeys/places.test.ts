/*
 * Scrolls and searches in one place of the launcher, goes to another one and comes back, comparing
 * scroll positions and search words. A place that is new has to begin at 0 with an empty search,
 * and one that was visited has to return as it was. The steps build on each other: the word and
 * position left in the first game are checked again after a visit to the second. The offers come
 * from local markets, with the same titles for mods and modpacks.
 */
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { listRows, press } from '../driver/rows.ts'
import { createFabricMod } from '../support/createArchive.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

/**
 * With 99 paragraphs the description is far higher than the window, which leaves room to scroll by
 * 900 pixels.
 */
const LONG = 'It tells a lot.\n\n'.repeat(99)

journey('another mod, search, tab or game begins at its top, and who comes back finds everything as they left it', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    // Three names with nine numbers each make 27 titles, from "Lamp 0" to "Bridge 8". A search for
    // one name still leaves nine rows to scroll.
    const titles = ['Lamp', 'Tower', 'Bridge'].flatMap((name) => Array.from({ length: 9 }, (_, index) => `${name} ${index}`))
    const file = { name: 'mod.jar', content: await createFabricMod('mod') }
    const description = { markdown: LONG, html: LONG }
    // The kind is part of the slug, so a mod and a modpack with the same title remain two
    // different projects.
    const offer = (kind: 'mod' | 'modpack') =>
      titles.map((title) => ({ slug: `${kind}-${title}`, title, kind, description, versions: [{ number: '1.0', loaders: ['fabric'], file }] }))
    serveMarkets(world, [...offer('mod'), ...offer('modpack')])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    // At this size, the facts about a mod are below its description, and are visible until the description has loaded.
    await page.setViewport({ width: 800, height: 600 })
    for (const name of ['First', 'Second'])
      await launcher.call('InstanceService', 'createInstance', { name, runtime: { minecraft: '1.20.1', fabricLoader: '0.15.0' } })

    // The wheel acts on whatever is under the pointer, hence the hover. The list has to be at its
    // top before the call, since the final position is compared with the distance alone.
    const scroll = async (selector: string, distance = 700) => {
      await page.locator(selector).hover()
      await page.mouse.wheel({ deltaY: distance })
      await expect.poll(() => getPlace(selector)).toBe(distance)
    }
    const getPlace = (selector: string) => page.$eval(selector, (element) => Math.round(element.scrollTop))
    const openTab = (name: string) => page.locator(`::-p-aria([name="${name}"][role="tab"])`).click()
    const openGame = (name: string) => page.locator(`nav [aria-label="${name}"]`).click()
    const open = (name: string) => page.locator(`#left-pane [aria-label="${name}"]`).click()
    const readWord = () => page.$eval('#search-text-field', (field) => (field as HTMLInputElement).value)

    await openGame('First')
    await openTab('Market')
    // Scrolling has to wait for this text, because the facts shown before it may not be high
    // enough to scroll.
    const seeText = () => page.locator('.details ::-p-text(It tells a lot.)').wait()
    await seeText()
    await scroll('.details', 900)
    await open('Lamp 1')
    // "Lamp 0" was shown without a click, and scrolled to 900. Another mod starts at 0, and going
    // back to the first one restores the 900.
    await expect.poll(() => getPlace('.details')).toBe(0)
    await open('Lamp 0')
    await seeText()
    await expect.poll(() => getPlace('.details')).toBe(900)

    await scroll('#left-pane')
    await launcher.fill('Search Mods', 'Tower')
    await page.locator('#left-pane [aria-label="Tower 0"]').wait()
    // A new search puts the list back at its top, which the next scroll also needs in order to end
    // at exactly 700.
    await expect.poll(() => getPlace('#left-pane')).toBe(0)
    await scroll('#left-pane')
    await openTab('Installed')
    // The two tabs have separate search words: the one for installed mods is empty, and "Tower" is
    // back on return to the market.
    await expect.poll(readWord).toBe('')
    await openTab('Market')
    await expect.poll(async () => [await readWord(), await getPlace('#left-pane')]).toEqual(['Tower', 700])
    await openGame('Second')
    await openTab('Market')
    await page.locator('#left-pane [aria-label="Lamp 0"]').wait()
    // The second game must not take over the word or the position of the first. The row awaited
    // above shows that its own list has loaded.
    expect([await readWord(), await getPlace('#left-pane')]).toEqual(['', 0])
    // The list of offered mods keeps its order after an installation: the user may be about to click the next one.
    const offered = await listRows(page)
    await press(page, 'Install Lamp 2')
    await launcher.see('1 mod installed')
    expect(await listRows(page)).toEqual(offered)
    await openGame('First')
    await openTab('Market')
    // This state was left before the visit to the second game and the installation there, and
    // neither may have changed it.
    await expect.poll(async () => [await readWord(), await getPlace('#left-pane')]).toEqual(['Tower', 700])

    await page.locator('[aria-label="Store"]').click()
    await launcher.fill('Search', 'Bridge')
    await page.locator('#search-result [aria-label="Bridge 3"]').click()
    // This button belongs to the page of the modpack, so the position is read only after that page
    // has replaced the results.
    await page.locator('.header button ::-p-text(Install)').wait()
    expect(await getPlace('.store')).toBe(0)
    await page.locator('[aria-label="Store"]').click()
    await page.locator('#search-result [aria-label="Bridge 3"]').wait()
    expect(await readWord()).toBe('Bridge')
    // The test did not scroll here itself. The click on "Bridge 3" brought the row into view, at a
    // position that depends on the layout, so the check only asks for more than 0.
    await expect.poll(() => getPlace('.store')).toBeGreaterThan(0)
  } finally {
    await world.close()
  }
})
