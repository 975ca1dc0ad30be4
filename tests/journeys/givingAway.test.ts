import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { click } from '../driver/versionPickers.ts'
import { createFabricMod } from '../support/createArchive.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import { serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

const WORLDS = join(import.meta.dirname, '../../runtime/formats/testData/worlds.zip')

/** Chooses something from the menu of the game that is called "Castle". */
async function choose(launcher: Launcher, text: string) {
  const page = await launcher.page()
  await page.locator('nav [aria-label="Castle"]').click({ button: 'right' })
  await page.locator(`.v-menu ::-p-text(${text})`).click()
}

journey('a game runs as a server with one of its worlds, until it is stopped, and is given away', async ({ home, display, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    await serveModLoaders(world)
    await serveJavaRuntimes(world)
    serveMarkets(world, [])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    const getInstances = async () => (await launcher.call('InstanceService', 'getSharedInstancesState')).instances
    const path = await launcher.call('InstanceService', 'createInstance', {
      name: 'Castle',
      runtime: { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric },
      mcOptions: ['--act', 'print:[12:00:00] [Server thread/INFO]: Preparing level "world"', '--act', 'serve', '--act', 'touch:saved'],
    })
    execFileSync('unzip', ['-q', WORLDS, 'Java/*', '-d', join(path, 'saves')])
    mkdirSync(join(path, 'mods'))
    writeFileSync(join(path, 'mods/a #1 50%.jar'), await createFabricMod('a'))
    await page.click('nav [aria-label="Castle"]')
    await page.waitForSelector('nav [aria-label="Castle"][aria-current]')
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Install)').click()
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()

    await choose(launcher, 'Launch localhost server')
    await launcher.fill('Port', '25570')
    await page.locator('.v-dialog button ::-p-text(Java)').click()
    await page.locator('.v-dialog .v-card-actions input[type=checkbox]').click()
    await page.locator('.v-dialog button ::-p-text(Launch localhost server)').click()
    await expect.poll(() => launcher.call('LaunchService', 'getGameProcesses'), { timeout: 60_000 }).toMatchObject([{ side: 'server', ready: true }])
    const read = (name: string) => readFileSync(join(path, 'server', name), 'utf8')
    expect([read('eula.txt'), read('server.properties')]).toEqual(['eula=true', expect.stringContaining('server-port=25570')])
    expect(['world/level.dat', 'mods/a #1 50%.jar'].map((name) => existsSync(join(path, 'server', name)))).toEqual([true, true])

    await choose(launcher, 'Stop Server')
    await expect.poll(() => launcher.call('LaunchService', 'getGameProcesses'), { timeout: 30_000 }).toEqual([])
    // It had the time to save its world.
    expect(existsSync(join(path, 'server/saved'))).toBe(true)

    await choose(launcher, 'Export as Modpack')
    await launcher.see('Files to include')
    await launcher.fill('Name', 'My Castle')
    await page.locator('.v-dialog .v-card-actions ::-p-text(Export as Modpack)').click()
    // The system's dialog takes no key before it has filled its list.
    await display.xdotool('search', '--sync', '--onlyvisible', '--name', 'Export as Modpack', 'windowactivate', '--sync', 'sleep', 1)
    await display.xdotool('key', 'Return')
    await expect.poll(async () => (await getInstances())[1].modpackVersion).toBe('0.0.1')
    const modpack = home.path('My Castle-0.0.1.mrpack')
    expect(String(execFileSync('unzip', ['-t', modpack]))).toContain('No errors detected')

    await launcher.drop(modpack)
    await launcher.click('Yes')
    await launcher.see('Modpack Preview')
    await click(page, 'button', 'Create')
    await page.waitForSelector('nav [aria-label="My Castle-0.0.1"][aria-current]')
    const copy = join(path, '../My Castle-0.0.1/mods/a #1 50%.jar')
    await expect.poll(() => existsSync(copy)).toBe(true)
    expect(readFileSync(copy)).toEqual(readFileSync(join(path, 'mods/a #1 50%.jar')))
  } finally {
    await world.close()
  }
})
