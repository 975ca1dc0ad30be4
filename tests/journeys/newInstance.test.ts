/*
 * Creates two games through the dialog and checks them in the page and through the launcher's
 * services. The first takes the defaults; the second picks versions, Fabric, memory and a name.
 * The list of game versions for Fabric fails at first, so the dialog also has to recover from an
 * error.
 */
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { choose, click } from '../driver/versionPickers.ts'
import { NEWEST, serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

journey('another game takes two clicks, and a few more with Fabric', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    await serveModLoaders(world)
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    // Set before the launcher starts, so it cannot have loaded the list earlier.
    world.disturb(/fabricmc.*versions\/game/, { status: 500 })
    const launcher = await start({ world })
    const page = await launcher.page()
    const getInstances = async () => (await launcher.call('InstanceService', 'getSharedInstancesState')).instances
    const getVersions = async () => (await launcher.call('VersionService', 'getLocalVersions')).local
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')

    await click(page, 'button', 'Create Game')
    await click(page, 'button', 'Create')
    await page.waitForSelector(`nav [aria-label="${NEWEST}"][aria-current]`)
    // An array has to match in length too, so the newest version is the only one installed.
    await expect.poll(getVersions).toMatchObject([{ minecraft: NEWEST }])

    await click(page, 'button', 'Create Game')
    await click(page, 'combobox', 'Minecraft')
    await page.waitForSelector('.v-menu .v-virtual-scroll .v-list-item')
    // The focus stays in the open list. Otherwise, Enter would activate controls that the list covers.
    for (let stop = 0; stop < 5; stop++) {
      // Five steps are enough to show that the focus does not leave the list after its first
      // controls.
      await page.keyboard.press('Tab')
      expect(await page.evaluate(() => !!document.activeElement!.closest('.v-menu'))).toBe(true)
    }
    await page.keyboard.press('Escape')
    await choose(page, 'Minecraft', '26.1')
    // Version 26.1 is selected, although 26.1.2 is above it in the list.
    await page.waitForFunction((field) => (field as HTMLInputElement).value === '26.1', {}, await page.$('::-p-aria([role="combobox"][name="Minecraft"])'))
    await choose(page, 'Minecraft', '1.12')
    // This ends at Minecraft 1.20.1, as the runtime below shows.
    await choose(page, 'Minecraft', '1.20')

    // Without the list of versions, the launcher does not know whether Fabric supports this game version.
    await click(page, 'combobox', 'Fabric')
    await launcher.see('Failed to load')
    world.calm()
    await click(page, 'button', 'Refresh')
    await page.keyboard.press('Escape')
    await choose(page, 'Fabric')

    await launcher.fill('Maximum Memory', '3072')
    await launcher.fill('Name', 'Castle')
    // The focus is still in the name's field, where Enter creates the game.
    await page.keyboard.press('Enter')
    await page.waitForSelector('nav [aria-label="Castle"][aria-current]')
    const runtime = { minecraft: '1.20.1', fabricLoader: LOADER_VERSIONS.fabric }
    // The new game is the last in the list. Setting a maximum also turns on `assignMemory`.
    expect((await getInstances()).at(-1)).toMatchObject({ name: 'Castle', runtime, maxMemory: 3072, assignMemory: true })
    // The version from the first game is still there, so this looks for one entry among several.
    await expect.poll(getVersions).toContainEqual(expect.objectContaining({ minecraft: '1.20.1', fabric: LOADER_VERSIONS.fabric }))
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
  } finally {
    await world.close()
  }
})
