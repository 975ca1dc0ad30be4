import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import type { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import { listRows, OF_MODRINTH, press } from '../driver/rows.ts'
import { createArchive, createFabricMod } from '../support/createArchive.ts'
import { createModJar } from '../world/markets/createModJar.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

const createMod = async (id: string, version: string) => ({ name: `${id}-${version}.jar`, content: await createModJar({ id, version }) })

/**
 * Description of a market project that tries to hide or cover the page, to run scripts, and to send requests that only the
 * launcher may send.
 */
const HOSTILE = `<style>* { display: none !important }</style><img src="x" onerror="window.hacked = true">
<div style="position: fixed; inset: 0; z-index: 9999">Cover</div><form action="http://launcher/v1/modrinth/user"><button>Send</button></form>
<iframe src="http://launcher/v1/modrinth/user"></iframe><a href="javascript:window.hacked = true">Click</a>`
/** Description of a project, written for the market's own website, which has a white background and scripts that open spoilers. */
const FOREIGN = `<p><span style="color: #333; background: white">Grey</span> <font color="navy">Blue</font></p><div class="spoiler">Many</div>
<iframe src="//www.youtube.com/embed/aBcDeFgHiJk?wmode=opaque"></iframe>
<table style="width: 1900px; height: 20px"><tr><td>Wide</td></tr></table><div style="width: 1900px">For&nbsp;another&nbsp;site</div>`

async function openShop(home: Home) {
  const world = await World.start()
  const shop = serveMarkets(world, [
    {
      slug: 'lamp',
      title: 'Lamp',
      description: {
        markdown: `It lights up **caves** with [its core](https://modrinth.com/mod/core), says [its site](https://lamp.example/new). ${HOSTILE}\n\n${FOREIGN}`,
        html: `${HOSTILE}<a href="#new">Further down</a>`,
      },
      versions: [{ number: '2.0', file: await createMod('lamp', '2.0'), dependencies: { core: 'required', extra: 'optional' } }],
    },
    { slug: 'core', title: 'Core', versions: [{ number: '1.0', file: await createMod('core', '1.0'), dependencies: { base: 'required' } }] },
    { slug: 'base', title: 'Base', versions: [{ number: '1.0', file: await createMod('base', '1.0') }] },
    { slug: 'extra', title: 'Extra', versions: [{ number: '1.0', file: await createMod('extra', '1.0') }] },
    {
      slug: 'stones',
      title: 'Stones',
      kind: 'resourcepack',
      // Missing dependencies of a resource pack do not prevent its installation.
      versions: [
        {
          number: '1.0',
          dependencies: { core: 'required' },
          file: { name: 'stones.zip', content: await createArchive({ 'pack.mcmeta': { pack: { pack_format: 15, description: '' } } }) },
        },
      ],
    },
    {
      slug: 'glow',
      title: 'Glow',
      kind: 'shader',
      versions: [{ number: '1.0', loaders: ['iris'], file: { name: 'glow.zip', content: await createArchive({ 'shaders/shaders.properties': '' }) } }],
    },
    {
      slug: 'island',
      title: 'Island',
      kind: 'world',
      versions: [{ number: '1.0', file: { name: 'island.zip', content: await createArchive({ 'Island/level.dat': '' }) } }],
    },
  ])
  await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, globalShowLog: true })
  return { world, ...shop }
}

const openTab = (page: Page, name: string) => page.locator(`::-p-aria([name="${name}"][role="tab"])`).click()
const openProject = (page: Page, name: string, market = '') => page.locator(`#left-pane [aria-label="${name}"]${market}`).click()
const openPage = (page: Page, name: string) => page.locator(`main ::-p-text(${name})`).click()

journey('a player finds a mod, installs it with all that it needs into a game without a mod loader, and plays', async ({ home, start }) => {
  const { world } = await openShop(home)
  try {
    await serveMinecraft(world, ['ready', 'hang'])
    await serveModLoaders(world)
    const visited = home.path('visited')
    await home.chooseBrowser(`echo "$1" >> '${visited}'`)
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    const path = await launcher.call('InstanceService', 'createInstance', { name: 'Plain', runtime: { minecraft: '1.20.1' } })
    await page.locator('nav [aria-label="Plain"]').click()
    await openPage(page, 'Mods')

    await page.waitForSelector('#search-text-field')
    // Without a mod loader, the game ignores this mod.
    writeFileSync(home.path('moth.jar'), await createFabricMod('moth'))
    await launcher.drop(home.path('moth.jar'))
    await launcher.see("Don't forget to enable a modloader")
    await page.keyboard.press('Escape')
    await page.waitForSelector('.v-dialog', { hidden: true })
    await page.keyboard.down('Control')
    await page.keyboard.press('f')
    await page.keyboard.up('Control')
    await page.keyboard.type('lamp')
    await expect.poll(() => listRows(page)).toEqual(['Lamp', 'Lamp'])
    await openProject(page, 'Lamp', OF_MODRINTH)
    await launcher.see('It lights up')
    await launcher.see('Will install 1 file with 2 dependencies')
    const follow = (text: string) => page.locator(`#right-pane .foreign ::-p-text(${text})`).click()
    await follow('Click')
    expect(await page.evaluate(() => ['hacked' in window, document.querySelectorAll('form[action], iframe').length])).toEqual([false, 0])
    const looks = await page.$eval('#right-pane .foreign', (text) => {
      const [grey, blue] = [...text.querySelectorAll('span, font')].map((element) => getComputedStyle(element))
      const film = text.querySelector<HTMLAnchorElement>('[href*=youtube]')!.href
      const isCut = text.scrollWidth > text.clientWidth
      return [grey.color === getComputedStyle(text).color, grey.backgroundColor, blue.color === grey.color, text.querySelector('details')!.open, film, isCut]
    })
    expect(looks).toEqual([true, 'rgba(0, 0, 0, 0)', false, false, 'https://www.youtube.com/watch?v=aBcDeFgHiJk', false])
    await launcher.see('For another site')
    await openProject(page, 'Lamp', `:not(${OF_MODRINTH})`)
    const place = await page.locator('.foreign ::-p-text(Further down)').waitHandle()
    expect(await place.evaluate((link) => (link as HTMLAnchorElement).href)).toBe('')
    await openProject(page, 'Lamp', OF_MODRINTH)
    await follow('its site')
    await launcher.see('The launcher wants to open https://lamp.example/new')
    await launcher.click("Trust this site and don't ask again")
    await launcher.click('Yes')
    await page.waitForSelector('.v-dialog', { hidden: true })
    await follow('its site')
    await expect.poll(() => readFileSync(visited, 'utf8')).toBe('https://lamp.example/new\n'.repeat(2))
    await page.locator('#right-pane ::-p-aria([name="Install"][role="button"])').click()
    await page.locator('.v-dialog ::-p-text(Fabric)').click()
    const listMods = () => readdirSync(join(path, 'mods')).toSorted()
    await expect.poll(listMods).toEqual(['base-1.0.jar', 'core-1.0.jar', 'lamp-2.0.jar', 'moth.jar'])
    await page.locator('#right-pane ::-p-aria([name="Delete"][role="button"])').wait()
    await follow('its core')
    await page.locator('#right-pane h2 ::-p-text(Core)').wait()
    await page.locator('#right-pane ::-p-aria([name="Delete"][role="button"])').wait()

    // The lists of installed mods and of the market both show the mod as selected.
    await openTab(page, 'Installed')
    await page.waitForSelector('#left-pane [aria-label="Lamp"] ::-p-text(star_rate)')
    await openProject(page, 'Lamp')
    await openTab(page, 'Market')
    await expect.poll(() => listRows(page)).toContain('Lamp')
    expect(await page.$$eval('#left-pane [aria-current]', ({ length }) => length)).toBe(1)

    await page.locator('#launch-button[aria-busy=false] ::-p-text(Install)').click()
    const launchButton = page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)')
    await launchButton.wait()

    // Removing the mod loader shows a warning, and the game cannot be launched before the change is saved or reset.
    await press(page, 'Base Settings')
    await page.locator('::-p-aria([name="Fabric"][role="combobox"])').click()
    await page.locator('.v-menu ::-p-text(Disable Fabric)').click()
    await page.locator('.unsaved ::-p-text(Mods that will not load: 4)').wait()
    await launchButton.click()
    await page.waitForSelector('.unsaved.shaking')
    await press(page, 'Reset')
    await page.waitForSelector('.unsaved', { hidden: true })

    await launchButton.click()
    const log = await launcher.page(/logger\.html/)
    await log.locator('::-p-text(Reloading ResourceManager)').wait()
  } finally {
    await world.close()
  }
})

journey('packs and worlds come from the markets too, and the player reads what keeps a market away', async ({ home, start }) => {
  const { world, modrinth } = await openShop(home)
  try {
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    const path = await launcher.call('InstanceService', 'createInstance', { name: 'Plain', runtime: { minecraft: '1.20.1' } })
    await page.locator('nav [aria-label="Plain"]').click()
    for (const [name, title, file] of [
      ['Resources', 'Stones', 'resourcepacks/stones.zip'],
      ['Shader packs', 'Glow', 'shaderpacks/glow.zip'],
      ['Saves', 'Island', 'saves/island/level.dat'],
    ] as const) {
      await openPage(page, name)
      // The last page has a "Market" tab too, so wait for the new page before clicking it.
      await page.waitForSelector('[role=tab][aria-selected=true] ::-p-text(Installed)')
      await openTab(page, 'Market')
      await openProject(page, title)
      await page.locator('#right-pane ::-p-aria([name="Install"][role="button"])').click()
      await expect.poll(() => existsSync(join(path, file)), { message: file }).toBe(true)
    }

    Object.assign(modrinth.limit, { perMinute: 0, startedAt: Date.now() })
    await openPage(page, 'Mods')
    await openTab(page, 'Market')
    await launcher.see('The market wants no more requests')
    await launcher.quit()

    const offline = await start({ world })
    for (const host of ['api.modrinth.com', 'api.curseforge.com']) world.remove(host)
    const nextPage = await offline.page()
    await nextPage.waitForSelector('nav [aria-label="Plain"]')
    await nextPage.click('nav [aria-label="Plain"]')
    await openPage(nextPage, 'Saves')
    await openTab(nextPage, 'Market')
    await offline.see('CurseForge needs an API key')
    await openPage(nextPage, 'Mods')
    await openTab(nextPage, 'Market')
    await offline.see('There is no answer from the network')
    expect(world.missingHosts).not.toContain('api.curseforge.com')
  } finally {
    await world.close()
  }
})

journey('a player signs in at Modrinth in their browser, and finds there what they follow', async ({ home, start }) => {
  const { world, modrinth, catalogue } = await openShop(home)
  try {
    // Simulates the user's browser, with a user who agrees to everything.
    const options = `--silent --location --noproxy 127.0.0.1 --proxy '${world.proxy}' --cacert '${world.certificate}'`
    const answer = home.path('answer.html')
    await home.chooseBrowser(`curl ${options} --output '${answer}' "$1"`)
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    await launcher.call('InstanceService', 'createInstance', { name: 'Modded', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.11' } })
    await page.locator('nav [aria-label="Modded"]').click()
    await openTab(page, 'Market')
    await openProject(page, 'Lamp', OF_MODRINTH)
    const lamp = catalogue.find('lamp').modrinthId
    modrinth.account.collections.push(...['Caves', 'Towns'].map((name) => ({ id: name, user: 'me', name, projects: [lamp] })))
    await press(page, 'Follow')
    await press(page, 'Yes')
    await page.waitForSelector('[aria-label="Follow"][aria-pressed=true]')
    expect([...modrinth.account.follows]).toEqual([lamp])
    expect(readFileSync(answer, 'utf8')).toContain('countdown')

    await press(page, 'Collections')
    await page.locator('.v-menu ::-p-text(Towns)').click()
    await expect.poll(() => modrinth.account.collections.map(({ projects }) => projects)).toEqual([[lamp], []])
    await press(page, 'Collections')
    await page.locator('.v-menu ::-p-text(Create Collection)').click()
    await launcher.fill('Name', 'Lights')
    await page.keyboard.press('Enter')
    await expect.poll(() => modrinth.account.collections).toContainEqual(expect.objectContaining({ name: 'Lights', projects: [lamp] }))
    await openTab(page, 'Favorites')
    await expect.poll(() => listRows(page)).toEqual(['Lamp'])

    await launcher.quit()
    const [token] = [...modrinth.account.tokens]
    expect(execFileSync('sh', ['-c', `grep -rl '${token}' '${home.data}' || true`], { encoding: 'utf8' })).toBe('')
  } finally {
    await world.close()
  }
})
