/*
 * Takes the screenshot of the home page that is stored in docs/pictures. It starts a display, a
 * world of test services and a home folder, then runs the launcher against them, creates three
 * games and launches one. The services and settings have to be ready before the launcher starts,
 * because its settings name the world's proxy.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { startDisplay } from '../driver/display.ts'
import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

const FOLDER = join(import.meta.dirname, '../../docs/pictures')

async function createGames(launcher: Launcher, page: Page) {
  // A current entry in the navigation shows that the page has rendered, so games are created only
  // after that.
  await page.waitForSelector('nav [aria-current]')
  const games = [
    { name: 'Island', runtime: { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric } },
    { name: 'Castle', runtime: { minecraft: '1.20.1' } },
    { name: 'Village', runtime: { minecraft: '1.12.2' } },
  ]
  for (const game of games) await launcher.call('InstanceService', 'createInstance', game)
  await page.locator('nav [aria-label="Castle"]').click()
  // The click alone does not prove the switch, and the launch that follows should concern Castle.
  await page.waitForSelector('nav [aria-label="Castle"][aria-current]')
}

export async function takeReadmePicture() {
  await mkdir(FOLDER, { recursive: true })
  const display = await startDisplay('1400x900')
  const world = await World.start()
  const home = await Home.create()
  try {
    await serveMinecraft(world)
    await serveModLoaders(world)
    await home.skipSetup({ locale: 'en', theme: 'dark', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await Launcher.start({ home, display: display.name, world })
    const page = await launcher.page()
    await page.setViewport({ width: 1100, height: 720 })
    await createGames(launcher, page)
    await page.locator('#launch-button[aria-busy=false]').click()
    // Waits until the button is idle again and reads "Launch".
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
    // Holds with no animations at all, but an endless one would keep this waiting until it times
    // out.
    await page.waitForFunction(() => document.getAnimations().every(({ playState }) => playState !== 'running'))
    await page.screenshot({ path: join(FOLDER, 'home.png') })
    await launcher.quit()
  } finally {
    await home.remove()
    await world.close()
    await display.close()
  }
}
