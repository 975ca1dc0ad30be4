/*
 * Drives the launcher through two journeys with modpack archives that are built in memory. The
 * first installs a pack, edits the game, upgrades it and then drops other archives; the second
 * installs a pack with one unavailable mod, restarts the launcher and tries again. Both start a
 * `World` and give the launcher its proxy before the launcher itself starts. Results are checked
 * in the page and in the game's folder, whose path comes from `getSharedInstancesState`. The steps
 * build on each other, so moving one changes what later ones find.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { journey } from '../driver/journey.ts'
import type { Launcher } from '../driver/Launcher.ts'
import { click } from '../driver/versionPickers.ts'
import { createArchive, createFabricMod } from '../support/createArchive.ts'
import { serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

/**
 * Creates a modpack in Modrinth's format.
 * @param files files that are not in the archive, but have to be downloaded
 */
async function createPack(versionId: string, overrides: Record<string, string | Buffer>, files: object[] = []) {
  const dependencies = { minecraft: '1.20.1', 'fabric-loader': LOADER_VERSIONS.fabric }
  // Callers name files as they lie in the game's folder: `options.txt` becomes
  // `overrides/options.txt` in the archive, while the index stays at its root.
  const entries = Object.entries(overrides).map(([name, content]) => [`overrides/${name}`, content])
  return createArchive({ 'modrinth.index.json': { name: 'Sky', versionId, dependencies, files }, ...Object.fromEntries(entries) })
}

/** Drops a modpack on the page for worlds, which accepts other files. */
async function dropPack(launcher: Launcher, file: string) {
  // The text shows that the page is open before the file is dropped, as the drop goes to whatever
  // page is there.
  await launcher.click('Saves')
  await launcher.see('Drag save zip here to Import')
  await launcher.drop(file)
  await launcher.click('Yes')
}

journey('a dropped modpack becomes a game, and its next version leaves what the player has made of it', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    await serveModLoaders(world)
    // These files are built once, so both versions hold the same bytes. The upgrade relies on that
    // to tell them from files that differ.
    const both = { 'options.txt': 'fov:0.5', 'mods/bees.jar': await createFabricMod('bees') }
    // Together the two packs cover each case of an upgrade: files that are equal, the two configs
    // that differ, `old.jar` that disappears and `new.jar` that is added.
    const first = await createPack('1.0', { ...both, 'config/islands.txt': 'few', 'config/clouds.txt': 'white', 'mods/old.jar': await createFabricMod('old') })
    const second = await createPack(
      '2.0',
      { ...both, 'config/islands.txt': 'many', 'config/clouds.txt': 'grey', 'mods/new.jar': await createFabricMod('new') },
      [{ path: 'mods/gone.jar', hashes: { sha1: '0' }, downloads: ['https://mods.example/gone.jar'], fileSize: 1 }],
    )
    const version = (number: string, content: Buffer) => ({
      number,
      gameVersions: ['1.20.1'],
      loaders: ['fabric'],
      file: { name: `sky-${number}.mrpack`, content },
    })
    serveMarkets(world, [{ slug: 'sky', title: 'Sky', kind: 'modpack', versions: [version('2.0', second), version('1.0', first)] }])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')

    // The game's name comes from the index, not from this file name: `Sky` and `1.0` become
    // `Sky-1.0`.
    writeFileSync(home.path('Sky Islands.mrpack'), first)
    await dropPack(launcher, home.path('Sky Islands.mrpack'))
    await launcher.see('options.txt')
    await click(page, 'button', 'Create')
    await page.waitForSelector('nav [aria-label="Sky-1.0"][aria-current]')
    // The button is no longer busy when the installation is over. Reading the folder earlier would
    // race with it.
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
    // Compares the whole name, so `Sky-1.0` does not find the copy `Sky-1.01`. Without a match the
    // result is undefined, and taking `path` from it throws.
    const findGame = async (named: string) =>
      (await launcher.call('InstanceService', 'getSharedInstancesState')).instances.find(({ name }: { name: string }) => name === named)
    const { path } = await findGame('Sky-1.0')
    const read = (name: string) => readFileSync(join(path, name), 'utf8')
    expect([read('config/islands.txt'), existsSync(join(path, 'mods/old.jar'))]).toEqual(['few', true])

    // One edited file is equal in both versions, one differs, and `mine.jar` belongs to neither.
    // The upgrade has to treat the three differently.
    writeFileSync(join(path, 'options.txt'), 'fov:1.0')
    writeFileSync(join(path, 'config/islands.txt'), 'my own')
    writeFileSync(join(path, 'mods/mine.jar'), await createFabricMod('mine'))
    // Right-clicks the original game, even while its copy is selected. It works only until the
    // upgrade renames the game to `Sky-2.0`.
    const choose = async (item: string) => {
      await page.locator('nav [aria-label="Sky-1.0"]').click({ button: 'right' })
      await page.locator(`.v-menu ::-p-text(${item})`).click()
    }
    // The copy of a game belongs to the same modpack, and is selected.
    await choose('Duplicate Game')
    await page.waitForSelector('nav [aria-label="Sky-1.01"][aria-current]')
    // "Upgrade" is the text of a menu item, a button in the header and a button in the dialog, so
    // each click is limited to its own part of the page.
    const upgrade = async () => {
      await choose('Upgrade')
      await page.locator('.header button ::-p-text(Upgrade)').click()
      await page.locator('.v-dialog .v-list-item ::-p-text(2.0)').click()
      await page.locator('.v-dialog button ::-p-text(Upgrade)').click()
    }
    await upgrade()
    await launcher.click('Start Update')
    // The server of one mod does not respond, so the user cancels.
    await page.locator('.v-snackbar [aria-label="Close"]').click()
    await page.locator('.home [aria-label="Cancel"]').click()
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
    // Version 2.0 has its own `config/islands.txt`, but a cancelled update must not have replaced
    // the player's.
    expect(read('config/islands.txt')).toBe('my own')

    await upgrade()

    // Files that are the same in both versions keep the user's changes by default. Here, the user also keeps one that differs.
    await launcher.see('Replace (Backup)')
    // The copy has the same modpack, so the dialog must show that it changes the game that was
    // right-clicked.
    expect(await page.$eval('.v-dialog .v-card-subtitle', (name) => name.textContent)).toBe('Sky-1.0')
    expect(await page.$eval('.v-dialog input[aria-label="options.txt"]', (box) => (box as HTMLInputElement).checked)).toBe(false)
    // This click clears the box, so the file keeps its content from 1.0. The box of
    // `config/islands.txt` is left alone, and that file is replaced.
    await page.locator('.v-dialog input[aria-label="config/clouds.txt"]').click()
    // The server responds again, but no longer has the mod.
    world.offer('https://mods.example/', '')
    await launcher.click('Start Update')
    await launcher.see('mods/gone.jar')
    // One mod that cannot be downloaded must not keep the other files of the new version from
    // arriving.
    await expect.poll(() => existsSync(join(path, 'mods/new.jar'))).toBe(true)
    // `options.txt` was not ticked and keeps `fov:1.0`, `islands.txt` loses `my own` to `many`,
    // and `clouds.txt` stays `white` although 2.0 brings `grey`.
    expect(['options.txt', 'config/islands.txt', 'config/clouds.txt'].map(read)).toEqual(['fov:1.0', 'many', 'white'])
    expect(['mine', 'bees', 'old'].map((name) => existsSync(join(path, `mods/${name}.jar`)))).toEqual([true, true, false])
    // The upgrade changes the game in place: its name and version are new, but its folder is the
    // same.
    expect(await findGame('Sky-2.0')).toMatchObject({ path, modpackVersion: '2.0', upstream: { type: 'modrinth-modpack' } })

    // Modpacks of other formats are recognised by their content, also among other dropped files.
    writeFileSync(home.path('Caves.zip'), await createArchive({ 'manifest.json': { name: 'Caves', minecraft: { version: '1.20.1', modLoaders: [] } } }))
    writeFileSync(home.path('late.jar'), await createFabricMod('late'))
    await page.evaluate(() => void (location.hash = '#/mods'))
    await page.waitForSelector('#search-text-field')
    // The mod goes to the open game at once, while the launcher asks about the two modpacks one
    // after the other.
    await launcher.drop(home.path('Caves.zip'), home.path('Sky Islands.mrpack'), home.path('late.jar'))
    await launcher.see('Caves.zip')
    await expect.poll(() => existsSync(join(path, 'mods/late.jar'))).toBe(true)
    // This check means something only after `late.jar` has arrived, as before that the launcher
    // might not have handled the files yet.
    expect(existsSync(join(path, 'mods/Caves.zip'))).toBe(false)
    await launcher.click('Cancel')
    await launcher.see('Sky Islands.mrpack')
    await launcher.click('Cancel')
    await page.waitForSelector('.v-dialog', { hidden: true })

    // An archive of a whole game folder is not a modpack, but the launcher offers to import it.
    writeFileSync(home.path('Game.zip'), await createArchive({ 'versions/1.20.1/1.20.1.json': {} }))
    await answerFileDialogs(page, home.path('Game.zip'))
    await page.locator('nav [aria-label="Create Game"]').click()
    await click(page, 'button', 'Import Modpack')
    await launcher.see('This archive holds a whole game')
    await launcher.click('Cancel')
    await page.waitForSelector('.v-dialog', { hidden: true })

    // Pages that accept no files still accept modpacks.
    await page.evaluate(() => void (location.hash = '#/setting'))
    await launcher.see('Store Location')
    await launcher.drop(home.path('Caves.zip'))
    await launcher.see('Are you trying to import a modpack?')
  } finally {
    await world.close()
  }
})

journey('a modpack that lacks a mod for now keeps the others, and no shortcut starts its game before all is there', async ({ home, start }) => {
  const world = await World.start()
  try {
    // `offer` returns the hash and size of what it serves, so the entries in the index match the
    // downloads.
    const mods = Array.from({ length: 30 }, (_, index) => {
      const { url, sha1, size } = world.offer(`https://mods.example/${index}.jar`, `mod ${index}`)
      return { path: `mods/${index}.jar`, hashes: { sha1 }, downloads: [url], fileSize: size }
    })
    writeFileSync(home.path('Sky.mrpack'), await createPack('1.0', { 'sky.txt': 'blue', 'config/yosbr/options.txt': 'fov:0.5' }, mods))
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    // The id `me` is also the user in the arguments of the second launcher. The file has to exist
    // before the first one starts.
    const user = { id: 'me', username: 'Alex', authority: 'x://dev', invalidated: false, expiredAt: -1, profiles: {}, selectedProfile: '' }
    writeFileSync(join(home.data, 'user.json'), JSON.stringify({ users: { me: user } }))
    // The slash in the pattern matters: without it, `17.jar` and `27.jar` would fail too.
    world.disturb(/\/7\.jar/, { status: 503 })
    const first = await start({ world })
    await dropPack(first, home.path('Sky.mrpack'))
    await first.see('sky.txt')
    await click(await first.page(), 'button', 'Create')
    await first.see('mods/7.jar')
    const { instances } = await first.call('InstanceService', 'getSharedInstancesState')
    const { path } = instances.find((each: { name: string }) => each.name === 'Sky-1.0')
    await first.kill()

    // Starts with a user and a game's folder as arguments, like a shortcut. The launcher has to
    // show a message instead of starting the incomplete game.
    const second = await start({ world, args: ['launch', 'me', path] })
    await second.see('Installation not finished')
    const page = await second.page()
    await second.click('OK')
    // Drops the requests of the first installation, so the check below counts only those of the
    // second.
    world.requests.length = 0
    // The missing mod was deleted from its server.
    world.calm().disturb(/\/7\.jar/, { status: 404 })
    // Before the launcher has checked for unfinished installations, the button would install only the game's version.
    await second.see('Incomplete instance installation')
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Install)').click()
    await second.see('mods/7.jar')
    // Of 30 mods, all but `7.jar` are there, which makes 29. `sky.txt` is tested first, as it
    // shows that the pack's own files were copied despite the missing mod.
    await expect.poll(() => existsSync(join(path, 'sky.txt')) && readdirSync(join(path, 'mods')).length).toBe(29)
    // Both requests are for the missing mod, so the 29 others were kept and not downloaded again.
    expect(world.requests.filter(({ url }) => url.host === 'mods.example').map(({ url }) => url.pathname)).toEqual(['/7.jar', '/7.jar'])
    // The launcher must not create this file: some modpacks have a mod that writes default options if there are none.
    expect(existsSync(join(path, 'options.txt'))).toBe(false)
  } finally {
    await world.close()
  }
})
