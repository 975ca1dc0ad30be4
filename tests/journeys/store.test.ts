/*
 * Takes modpacks through the store while a simulated world answers for the markets, Minecraft and
 * the mod loaders. The first journey makes the version lists fail, and checks that one market's
 * pack is still offered and that the other's list can be requested again. The second one searches,
 * installs a pack from each of two sources, and checks the instances and their files. Each journey
 * has a world of its own, which is closed even if a check fails.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { OF_MODRINTH } from '../driver/rows.ts'
import { createArchive } from '../support/createArchive.ts'
import { serveFTB } from '../world/ftb.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

journey('a modpack whose versions do not come can be installed from what else is known, or asked for again', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    // An empty index is enough, as this journey ends at the choice of a version and installs
    // nothing.
    const content = await createArchive({ 'modrinth.index.json': {} })
    const versions = ['2.0', '1.0'].map((number) => ({ number, gameVersions: ['1.20.1'], loaders: ['fabric'], file: { name: `${number}.mrpack`, content } }))
    const { catalogue } = serveMarkets(
      world,
      ['Sky', 'Caves'].map((title) => ({ slug: title.toLowerCase(), title, kind: 'modpack', versions })),
    )
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    // Only the lists of versions fail; the pages of the projects still load, as their addresses do
    // not match.
    world.disturb(/mods\/\d+\/files|project\/[^/]+\/version/, { status: 500, body: 'Out of order' })
    const choose = async (title: string, route: string) => {
      await page.evaluate((route) => void (location.hash = `#/store/${route}`), route)
      // Takes a button that follows the heading with this title, so the page of the project chosen
      // before cannot be clicked by mistake.
      await page.locator(`::-p-xpath(//h1[contains(., "${title}")]/following::button[contains(., "Install")])`).click()
    }
    await choose('Sky', `curseforge/${catalogue.find('sky').curseforgeId}`)
    await page.locator('.v-dialog .v-list-item ::-p-text(Sky 2.0)').wait()
    await page.keyboard.press('Escape')
    // The next steps look for `.v-dialog` again and could find the old dialog while it closes.
    await page.waitForSelector('.v-dialog', { hidden: true })

    await choose('Caves', `modrinth/${catalogue.find('caves').modrinthId}`)
    // The button is awaited while requests still fail, and clicked after the world is calm. The
    // list can thus come from the repeated request.
    const refresh = await page.locator('.v-dialog button ::-p-text(Refresh)').waitHandle()
    world.calm()
    await refresh.click()
    await page.locator('.v-dialog .v-list-item ::-p-text(2.0)').wait()
  } finally {
    await world.close()
  }
})

journey('a modpack is found in the store, read about, and ready to play', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    await serveModLoaders(world)
    const manifest = { name: 'Sky Islands', versionId: '1.0', dependencies: { minecraft: '1.20.1', 'fabric-loader': LOADER_VERSIONS.fabric }, files: [] }
    // Files under "overrides" end up in the folder of the instance without that prefix, so this
    // one is expected at "config/islands.txt".
    const content = await createArchive({ 'modrinth.index.json': manifest, 'overrides/config/islands.txt': 'many' })
    // This long name puts the room for the "Install" button to the test, which `install` measures
    // below.
    const number = '1.0 [Quests, Islands, Lanterns and 300 more mods] for Fabric 1.20.1'
    const versions = [{ number, gameVersions: ['1.20.1'], loaders: ['fabric'], changelog: 'New islands', file: { name: 'sky.mrpack', content } }]
    serveMarkets(world, [{ slug: 'sky', title: 'Sky Islands', kind: 'modpack', versions }])
    const files = [{ path: './config/', name: 'quests.txt', content: 'all of them' }]
    serveFTB(world, [{ id: 5, name: 'Quest Book', versions: [{ id: 50, name: '2.0', minecraft: '1.20.1', files }] }])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    const getInstance = async (name: string) =>
      (await launcher.call('InstanceService', 'getSharedInstancesState')).instances.find((instance: any) => instance.name === name)

    // `name` is the expected name of the new instance, made of title and version, such as "Quest
    // Book-2.0". `market` is a piece of selector appended to that of the search result; when
    // empty, a result of any market will do.
    const install = async (title: string, keyword: string, name: string, market = '') => {
      await page.locator('[aria-label="Store"]').click()
      await launcher.fill('Search', keyword)
      await page.locator(`#search-result [aria-label="${title}"]${market}`).click()
      await page.locator('.header button ::-p-text(Install)').click()
      await page.locator('.v-dialog .v-list-item').click()
      const button = page.locator('.v-dialog button ::-p-text(Install)')
      // The "Install" button stays inside the dialog even if the version has a long name.
      const room = await (
        await button.waitHandle()
      ).evaluate((element) => element.closest('.v-card')!.getBoundingClientRect().right - element.closest('button')!.getBoundingClientRect().right)
      // The distance from the button's right edge to that of the card would be negative if the
      // button stuck out.
      expect(room).toBeGreaterThan(0)
      await button.click()
      await page.waitForSelector(`nav [aria-label="${name}"][aria-current]`)
      // The new instance is chosen before its files are complete. The button reads "Launch" and is
      // no longer busy when the game is ready.
      await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
      return getInstance(name)
    }
    await page.locator('[aria-label="Store"]').click()
    await page.locator('[aria-label="Relevance"]').click()
    // Without this choice, the market would sort by downloads, as there is no keyword yet.
    await expect.poll(() => world.requests.map(({ url }) => url.searchParams.get('index'))).toContain('relevance')

    const sky = await install('Sky Islands', 'sky', 'Sky Islands-1.0', OF_MODRINTH)
    expect(sky).toMatchObject({ runtime: { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric }, upstream: { type: 'modrinth-modpack' } })
    // The file may arrive later than the button is ready, so a failed read is repeated.
    await expect.poll(() => readFile(join(sky.path, 'config/islands.txt'), 'utf8')).toBe('many')

    const quests = await install('Quest Book', 'quest', 'Quest Book-2.0')
    // The whole object is compared here, so an additional field in `upstream` would fail the test.
    expect(quests.upstream).toEqual({ type: 'ftb-modpack', id: 5, versionId: 50 })
    await expect.poll(() => readFile(join(quests.path, 'config/quests.txt'), 'utf8')).toBe('all of them')
  } finally {
    await world.close()
  }
})
