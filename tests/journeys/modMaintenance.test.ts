import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished } from 'vitest'
import { journey } from '../driver/journey.ts'
import type { ShopProject } from '../world/markets/catalogue.ts'
import { createModJar } from '../world/markets/createModJar.ts'
import { serveMarkets } from '../world/markets/serveMarkets.ts'
import { World } from '../world/World.ts'

async function createProject(id: string, numbers: string[], rest: Partial<ShopProject> = {}, needs: string[] = []): Promise<ShopProject> {
  const depends = Object.fromEntries(needs.map((need) => [need, '*']))
  const versions = numbers.map(async (number) => ({
    number,
    file: { name: `${id}-${number}.jar`, content: await createModJar({ id, version: number, depends }) },
    dependencies: Object.fromEntries(needs.map((need) => [need, 'required' as const])),
  }))
  return { slug: id, title: id, versions: await Promise.all(versions), ...rest }
}

journey('the mods of a game are upgraded, completed and cleaned up together', async ({ home, start }) => {
  const world = await World.start()
  onTestFinished(() => world.close())
  const { catalogue } = serveMarkets(
    world,
    await Promise.all([
      createProject('lanterns', ['2.0', '1.0'], {}, ['glow']),
      createProject('boats', ['2.0', '1.0']),
      createProject('glow', ['1.0'], { category: 'library' }),
      createProject('leftover', ['1.0'], { category: 'library' }),
    ]),
  )
  await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
  const launcher = await start({ world })
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const path = await launcher.call('InstanceService', 'createInstance', { name: 'Modded', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.0' } })
  const folder = join(path, 'mods')
  mkdirSync(folder)
  const put = (slug: string, number: string, suffix = '') => {
    const { file } = catalogue.find(slug).versions.find((version) => version.number === number)!
    writeFileSync(join(folder, file.name + suffix), file.content)
  }
  put('lanterns', '1.0')
  put('boats', '1.0', '.disabled')
  put('leftover', '1.0')
  await launcher.call('InstanceModsGroupService', 'updateModsGroups', path, { Lights: { color: '', files: ['lanterns-1.0.jar'] } })
  await page.locator('nav [aria-label="Modded"]').click()
  await launcher.see('3 mods installed')
  const openMenu = () => page.locator('#search-text-field').click()
  const press = (name: string) => page.locator(`.v-menu ::-p-aria([name="${name}"][role="button"])`).click()
  const getFiles = () => readdirSync(folder).toSorted()

  await openMenu()
  await press('Check Mods Update')
  await press('Upgrade Mods')
  await launcher.see('Add 3 files. Remove 2 files. Keep 0 files.')
  await launcher.click('Start Update')
  // A disabled mod stays disabled after its update.
  await expect.poll(getFiles).toEqual(['boats-2.0.jar.disabled', 'glow-1.0.jar', 'lanterns-2.0.jar', 'leftover-1.0.jar'])
  await expect.poll(() => readFileSync(join(path, 'mod-groups.json'), 'utf8')).toContain('lanterns-2.0.jar')
  // The launcher searches updates of all mods with one request.
  expect(world.requests.filter(({ url }) => url.pathname === '/v2/version_files/update')).toHaveLength(1)

  await launcher.see('4 mods installed')
  rmSync(join(folder, 'glow-1.0.jar'))
  await launcher.see('3 mods installed')
  await openMenu()
  await press('Check Dependencies')
  await press('Install')
  await launcher.see('Add 1 files.')
  await launcher.click('Start Update')
  await expect.poll(getFiles).toContain('glow-1.0.jar')

  await openMenu()
  await press('Remove unused libraries mods')
  await press('Remove')
  await launcher.see('leftover-1.0.jar.disabled')
  await launcher.click('Start Update')
  await expect.poll(getFiles).toEqual(['boats-2.0.jar.disabled', 'glow-1.0.jar', 'lanterns-2.0.jar', 'leftover-1.0.jar.disabled'])
})
