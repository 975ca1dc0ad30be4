import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { createArchive } from '../support/createArchive.ts'
import { exists } from '#runtime/files/presence'
import { serveMinecraft } from '../world/minecraft.ts'
import { serveNews } from '../world/news.ts'
import { World } from '../world/World.ts'

journey('a player reads the news, and finds their games, versions and modpacks', async ({ home, start }) => {
  const world = await World.start()
  try {
    const { versions } = await serveMinecraft(world)
    serveNews(world, ['Trials', 'A new snapshot'])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const manifest = { name: 'Sky Islands', versionId: '1.0', dependencies: { minecraft: '1.20.1' }, files: [] }
    await mkdir(join(home.games, 'modpacks'), { recursive: true })
    await writeFile(join(home.games, 'modpacks/sky.mrpack'), await createArchive({ 'modrinth.index.json': manifest }))
    const launcher = await start({ world })
    const page = await launcher.page()
    await launcher.call('InstanceService', 'createInstance', { name: 'Island', runtime: { minecraft: '1.20.1' } })
    await launcher.call('InstallService', 'installMinecraft', versions[0])
    await page.locator('[aria-label="My Stuff"]').click()
    await launcher.see('Trials')

    const show = async (view: string) => {
      await page.locator('#my-stuff-header button').click()
      await page.locator(`.v-menu .v-list-item ::-p-text(${view})`).click()
    }
    await show('Installed Versions')
    // A quick double click on the header of a column reverses the order.
    await page.locator('th ::-p-text(Version)').click({ count: 2 })
    await page.waitForSelector('th[aria-sort=descending]')
    await page.locator('[aria-label="Delete Local Version"]').click()
    await page.locator('.v-dialog button ::-p-text(Yes)').click()
    await launcher.see('No Version Installed')
    expect(await exists(join(home.games, 'versions/1.20.1'))).toBe(false)

    await show('My Modpacks')
    await launcher.see('Sky Islands')
    await page.locator('td [aria-label="Create Game"]').click()
    await page.waitForFunction(() => [...document.querySelectorAll('input')].some(({ value }) => value.startsWith('Sky Islands')))
    await page.keyboard.press('Escape')

    await show('My Games')
    await page.locator('main [aria-label="Island"]').click()
    await page.waitForSelector('nav [aria-label="Island"][aria-current]')
    await page.waitForFunction(() => location.hash === '#/home')
  } finally {
    await world.close()
  }
})
