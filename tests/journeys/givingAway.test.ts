/*
 * Takes one modded game through a run as a local server and two modpack exports, exports a second
 * game as a server, then imports both modpacks into another launcher with its own home. The steps
 * build on each other: the mods put in place for the server are packed again later, and the port
 * edited by hand is what the dialog must read back. At the end the folders of both homes are
 * compared on disk. Both launchers use the same world, so it stays open until then.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { closeSystemDialog } from '../driver/closeSystemDialog.ts'
import { Home } from '../driver/Home.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { click } from '../driver/versionPickers.ts'
import { createFabricMod } from '../support/createArchive.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

const WORLDS = join(import.meta.dirname, '../../runtime/formats/testData/worlds.zip')

/**
 * Opens the context menu of a game in the sidebar with a right click and picks an entry by its
 * text. The locators wait for their elements, but nothing waits for what the entry opens, so that
 * is left to the caller.
 */
async function choose(launcher: Launcher, text: string, game = 'Castle') {
  const page = await launcher.page()
  await page.locator(`nav [aria-label="${game}"]`).click({ button: 'right' })
  await page.locator(`.v-menu ::-p-text(${text})`).click()
}

/** Fills in the dialog for exporting a modpack: its name, and all mods, also disabled ones. */
async function fillExport(launcher: Launcher, name: string) {
  const page = await launcher.page()
  await page.locator('.v-dialog input[aria-label="mods"]').click()
  await launcher.fill('Name', name)
}

journey('a game runs as a server with one of its worlds, until it is stopped, and is the same with a friend', async ({ home, display, start }) => {
  const world = await World.start()
  const friend = await Home.create()
  try {
    await serveMinecraft(world)
    await serveModLoaders(world)
    await serveJavaRuntimes(world)
    // The same bytes are offered by the markets and later written to `mods/known.jar`, so that
    // this file can be recognised as one from a market.
    const known = await createFabricMod('known')
    serveMarkets(world, [{ slug: 'known', title: 'Known', versions: [{ number: '1', file: { name: 'known.jar', content: known } }] }])
    const settings = { locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' }
    await home.skipSetup(settings)
    await home.chooseBrowser(`echo "$1" >> '${home.path('visited')}'`)
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    const getInstances = async () => (await launcher.call('InstanceService', 'getSharedInstancesState')).instances
    const path = await launcher.call('InstanceService', 'createInstance', {
      name: 'Castle',
      runtime: { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric },
      vmOptions: ['-Dacts=print:[12:00:00] [Server thread/INFO]: Preparing level "world"|serve|touch:saved'],
    })
    execFileSync('unzip', ['-q', WORLDS, 'Java/*', '-d', join(path, 'saves')])
    mkdirSync(join(path, 'mods'))
    // A space, `#` and `%` have a meaning in URLs, so code that mistakes this path for a URL would
    // lose the file.
    writeFileSync(join(path, 'mods/a #1 50%.jar'), await createFabricMod('a'))
    await page.locator('nav [aria-label="Castle"]').click()
    await page.waitForSelector('nav [aria-label="Castle"][aria-current]')
    // `aria-busy=false` keeps the click from landing while the button is still at work. The wait
    // for `Launch` then holds the journey until the installation is over.
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Install)').click()
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()

    await choose(launcher, 'Launch localhost server')
    await launcher.fill('Port', '25570')
    await page.locator('.v-dialog button ::-p-text(Java)').click()
    // Opening the link to the licence does not tick the checkbox.
    await page.locator('.v-dialog .v-card-actions a').click()
    // The file does not exist until the browser has run, hence `existsSync` first. The pattern
    // allows a single line, so the link must also have been opened only once.
    await expect.poll(() => existsSync(home.path('visited')) && readFileSync(home.path('visited'), 'utf8')).toMatch(/^https:\S+eula\n$/)
    // `:not(:checked)` makes the locator wait for an empty checkbox, so this step times out if the
    // link has ticked it.
    await page.locator('.v-dialog .v-card-actions input[type=checkbox]:not(:checked)').click()
    await page.locator('.v-dialog button ::-p-text(Launch localhost server)').click()
    // An array pattern must also match in length, so there has to be exactly one process, and it
    // has to be the server.
    await expect.poll(() => launcher.call('LaunchService', 'getGameProcesses')).toMatchObject([{ side: 'server', ready: true }])
    const read = (name: string) => readFileSync(join(path, 'server', name), 'utf8')
    expect([read('eula.txt'), read('server.properties')]).toEqual(['eula=true', expect.stringContaining('server-port=25570')])
    // The world was unpacked under `saves` but is expected as `server/world`, and the mod must
    // arrive with its odd name intact.
    expect(['world/level.dat', 'mods/a #1 50%.jar'].map((name) => existsSync(join(path, 'server', name)))).toEqual([true, true])

    await choose(launcher, 'Stop Server')
    await expect.poll(() => launcher.call('LaunchService', 'getGameProcesses')).toEqual([])
    // The stand-in server writes this file when it shuts down properly.
    expect(existsSync(join(path, 'server/saved'))).toBe(true)

    // Changes of `server.properties` by hand replace the values from the dialog.
    writeFileSync(join(path, 'server/server.properties'), read('server.properties').replace('25570', '25571'))
    // A menu that is opened before the page knows of the server's end still offers to stop it.
    const openMenu = async () => {
      // Closes the menu of the previous try, so that each poll reads one that was opened afresh.
      await page.keyboard.press('Escape')
      await page.locator('nav [aria-label="Castle"]').click({ button: 'right' })
      return (await page.waitForSelector('.v-menu .v-list'))!.evaluate(({ textContent }) => textContent)
    }
    await expect.poll(openMenu).toContain('Launch localhost server')
    await launcher.click('Launch localhost server')
    const port = await page.waitForSelector('.v-dialog ::-p-aria([name="Port"])')
    await expect.poll(() => port!.evaluate((input) => (input as HTMLInputElement).value)).toBe('25571')
    await page.locator('.v-dialog .v-card-actions ::-p-text(Cancel)').click()
    await page.waitForSelector('.v-dialog', { hidden: true })

    // The game has mods that the markets know, and mods that they do not know.
    const files = { 'mods/known.jar': known, 'mods/off é.jar.disabled': await createFabricMod('off'), 'resourcepacks/My pack #2/assets/a b.png': 'a picture' }
    for (const [name, content] of Object.entries(files)) {
      // `recursive` creates all the nested folders of the resource pack, and also accepts that
      // `mods` exists already.
      mkdirSync(dirname(join(path, name)), { recursive: true })
      writeFileSync(join(path, name), content)
    }
    await page.locator('nav [aria-label="Castle"]').click()
    // The three are `a`, `known` and the disabled `off é`. The metadata is refreshed only after
    // the launcher has noticed them all.
    await page.locator('::-p-text(3 Mods)').wait()
    await launcher.call('InstanceModsService', 'refreshMetadata', path)

    await choose(launcher, 'Export as Modpack')
    await fillExport(launcher, 'My Castle')
    await page.locator('.v-dialog .v-card-actions ::-p-text(Export as Modpack)').click()
    // Accepts the save dialog as it stands, so the file gets the proposed name, `My
    // Castle-0.0.1.mrpack`, under which it is opened further below.
    await closeSystemDialog(display, 'Export as Modpack', 'Return')
    // Index 1 is Castle, which was created after the first game. Its version goes from 0.0.1 to
    // 0.0.2 with the second export, so waiting for the number tells the two exports apart.
    await expect.poll(async () => (await getInstances())[1].modpackVersion).toBe('0.0.1')

    // Has to come before the export that asks for a path. The file is not named after the modpack,
    // so the name of the imported game, `Second Castle-0.0.2`, cannot come from the file.
    await answerFileDialogs(page, home.path('Castle 2.zip'))
    await choose(launcher, 'Export as Modpack')
    await fillExport(launcher, 'Second Castle')
    await page.locator('.v-dialog input[aria-label="CurseForge Modpack"]').click()
    await page.locator('.v-dialog .v-card-actions ::-p-text(Export as Modpack)').click()
    await expect.poll(async () => (await getInstances())[1].modpackVersion).toBe('0.0.2')
    // The dialog remembers the format of the last export.
    await page.waitForSelector('.v-dialog', { hidden: true })
    await choose(launcher, 'Export as Modpack')
    await page.waitForSelector('.v-dialog input[aria-label="CurseForge Modpack"]:checked')
    await page.locator('.v-dialog [aria-label="Close"]').click()
    await page.waitForSelector('.v-dialog', { hidden: true })

    // A game can be exported as a server even if its server has never run.
    await launcher.call('InstanceService', 'createInstance', { name: 'Tower', runtime: { minecraft: '1.20.1', quiltLoader: LOADER_VERSIONS.quilt } })
    await answerFileDialogs(page, home.path('Tower'))
    await page.locator('nav [aria-label="Tower"]').click()
    await page.waitForSelector('nav [aria-label="Tower"][aria-current]')
    await choose(launcher, 'Export Server', 'Tower')
    await page.locator('.v-dialog .v-card-actions ::-p-text(Export Server)').click()
    await page.waitForSelector('.v-dialog', { hidden: true })
    expect(readFileSync(home.path('Tower/server.sh'), 'utf8')).toContain('quilt-loader')
    await launcher.quit()

    const modpacks = [home.path('My Castle-0.0.1.mrpack'), home.path('Castle 2.zip')]
    for (const modpack of modpacks) {
      // `-t` tests each entry and prints its name, so one output serves both checks below.
      const listed = String(execFileSync('unzip', ['-t', modpack]))
      expect(listed).toContain('No errors detected')
      // The mod that the markets offer is left out of the archive, while the one they do not know
      // has to travel inside it. This holds for both formats.
      expect([listed.includes('known.jar'), listed.includes('a #1 50%.jar')]).toEqual([false, true])
    }
    await friend.skipSetup(settings)
    const other = await start({ world, env: MARKET_KEYS, home: friend })
    const otherPage = await other.page()
    // The names are paired with `modpacks` by index, so both lists must keep the same order.
    for (const [index, name] of ['My Castle-0.0.1', 'Second Castle-0.0.2'].entries()) {
      // After the first round the imported game is selected. Going back to Minecraft gives each
      // drop the same page to start from.
      await otherPage.locator('nav [aria-label="Minecraft"]').click()
      await otherPage.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
      await other.drop(modpacks[index]!)
      await other.click('Yes')
      await other.see('Modpack Preview')
      await click(otherPage, 'button', 'Create')
      await otherPage.waitForSelector(`nav [aria-label="${name}"][aria-current]`)
      await otherPage.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
      for (const folder of ['mods', 'resourcepacks']) {
        // `diff` exits with 1 on a difference, which makes `execFileSync` throw, and `-r` also
        // reports files that only one side has. So `known.jar`, which is not in the archive, must
        // have been downloaded, and the disabled mod must still be disabled.
        execFileSync('diff', ['-r', join(path, folder), join(friend.games, 'instances', name, folder)])
      }
    }
  } finally {
    await friend.remove()
    await world.close()
  }
})
