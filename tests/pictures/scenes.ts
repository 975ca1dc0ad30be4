import type { Page } from 'puppeteer-core'
import type { Home } from '../driver/Home.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import type { World } from '../world/World.ts'

/** One picture of the documentation. */
interface Scene {
  /** The name of its file. */
  name: string
  /** What there is before the launcher starts. */
  prepare(world: World, home: Home): Promise<void>
  /** Brings the window to what the picture shows. */
  show(launcher: Launcher, page: Page): Promise<void>
}

async function serveGame(world: World) {
  await serveMinecraft(world)
  await serveModLoaders(world)
}

/** Games as somebody has them who plays for a while. */
async function createGames(launcher: Launcher, page: Page) {
  await page.waitForSelector('nav [aria-current]')
  const games = [
    { name: 'Island', runtime: { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric } },
    { name: 'Castle', runtime: { minecraft: '1.20.1' } },
    { name: 'Village', runtime: { minecraft: '1.12.2' } },
  ]
  for (const game of games) await launcher.call('InstanceService', 'createInstance', game)
  await page.locator('nav [aria-label="Castle"]').click()
  await page.waitForSelector('nav [aria-label="Castle"][aria-current]')
}

export const scenes: Scene[] = [
  {
    name: 'home',
    prepare: serveGame,
    async show(launcher, page) {
      await createGames(launcher, page)
      await page.locator('#launch-button[aria-busy=false]').click()
      await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
    },
  },
]
