import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { listRows, press } from '../driver/rows.ts'
import { serveMarkets } from '../world/markets/serveMarkets.ts'
import { NEWEST, serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

/** Description of a market project that tries to run scripts, to cover the window, and to send requests to the launcher and other servers. */
const HOSTILE = `<style>* { display: none !important }</style><b>Readable</b>
  <script>window.isTaken = true</script><img src="x" onerror="window.isTaken = true"><svg onload="window.isTaken = true"></svg>
  <div style="position: fixed; inset: 0; z-index: 9999">cover</div><img src="http://launcher/v1/modrinth/user?picture">
  <form action="http://evil.test"><input name="q"></form><iframe src="https://films.test/"></iframe>
  <a href="javascript:window.isTaken = true">run</a> <a id="search-text-field" href="https://wiki.test/" target="app">wiki</a>`

journey('the player reads what is wrong with a market, and no text from there does anything', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    const pack = (slug: string, title: string, markdown = 'A pack') => ({
      ...{ slug, title, kind: 'resourcepack' as const, description: { markdown, html: markdown } },
      versions: [{ number: '1.0', gameVersions: [NEWEST], loaders: ['minecraft'], file: { name: `${slug}.zip`, content: slug } }],
    })
    serveMarkets(world, [pack('bright', 'Bright'), pack('dark', 'Dark', HOSTILE)])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    // Without a key for CurseForge, only Modrinth's projects are listed.
    const launcher = await start({ world })
    const page = await launcher.page()
    const asked: string[] = []
    page.on('request', (request) => asked.push(request.url()))
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    await launcher.click('Resources')
    await launcher.click('Market')
    await expect.poll(() => listRows(page)).toEqual(['Bright', 'Dark'])
    await page.locator('#search-text-field').click()
    await press(page, 'CurseForge')
    await launcher.see('CurseForge needs an API key')
    await page.keyboard.press('Escape')

    await page.locator('#left-pane [aria-label="Dark"]').click()
    await launcher.see('Readable')
    await launcher.see('https://films.test/')
    await page.locator('#left-pane [aria-label="Bright"]').click()
    expect(await page.evaluate(() => 'isTaken' in window)).toBe(false)
    expect(asked.filter((url) => /evil|films|picture/.test(url))).toEqual([])

    const search = async (keyword: string) => {
      await launcher.fill('Search resource packs', keyword)
      await page.keyboard.press('Escape')
    }
    // Simulates a network that answers with its sign-in page.
    world.disturb(/api\.modrinth\.com.*search/, { headers: { 'content-type': 'text/html' }, body: '<!DOCTYPE html>' })
    await search('bright')
    await launcher.see('Something else answers in place of Modrinth')
    world.calm()
    world.disturb(/api\.modrinth\.com.*search/, { status: 429, headers: { 'x-ratelimit-remaining': '0', 'x-ratelimit-reset': '60' } })
    await search('dark')
    await launcher.see('The market wants no more requests for now')
    world.calm()
  } finally {
    await world.close()
  }
})

journey('without a network, the player reads why a market is empty', async ({ home, start }) => {
  const world = await World.start()
  await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
  await world.close()
  const launcher = await start()
  await (await launcher.page()).waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  await launcher.click('Shader packs')
  await launcher.click('Market')
  await launcher.see('There is no answer from the network')
})
