/*
 * Writes the files of four other launchers into the home folder, then imports a game from each of
 * them through the dialog and plays it. The table of launchers drives both halves: its settings
 * are written to disk before the start, and its titles serve as button texts and as names of the
 * imported games. Each round ends by killing the game, because the next one expects to see only
 * its own process. A final import repeats the last launcher to check what happens to a name that
 * is taken.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import { closeSystemDialog } from '../driver/closeSystemDialog.ts'
import { journey } from '../driver/journey.ts'
import { click } from '../driver/versionPickers.ts'
import { createFabricMod } from '../support/createArchive.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { LOADER_VERSIONS, serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

const LOADER = LOADER_VERSIONS.fabric
/**
 * This id has to be the same in three places: the profile that asks for it, the folder of the
 * version and the id inside its file.
 */
const VERSION = `fabric-loader-${LOADER}-1.20.1`

/** For each launcher, the files that describe a game with Fabric, and the paths of the game's own files. */
const LAUNCHERS = [
  {
    title: 'Create from vanilla-like Minecraft',
    root: '.minecraft',
    game: 'games/island',
    // The path of the game's folder is absolute here, so this entry needs the folder of the
    // launcher as well as the name. Tower and Castle give no folder of their own. The file with
    // the token is there to check that accounts stay behind.
    settings: (name: string, folder: string) => ({
      'launcher_profiles.json': {
        profiles: {
          a: { type: 'custom', name, lastVersionId: VERSION, gameDir: join(folder, 'games/island') },
          b: { type: 'custom', name: 'Tower', lastVersionId: '1.20.1', lastUsed: '2023' },
          c: { type: 'custom', name: 'Castle', lastVersionId: '1.20.1', lastUsed: '2024' },
        },
      },
      'games/island/launcher_accounts.json': 'token',
    }),
  },
  {
    title: 'MultiMC',
    root: 'MultiMC',
    game: 'instances/island/.minecraft',
    // The first file is plain text and is written as it is, while the second is an object that
    // becomes JSON.
    settings: (name: string) => ({
      'instances/island/instance.cfg': `[General]\nname="${name}"\n`,
      'instances/island/mmc-pack.json': {
        formatVersion: 1,
        components: [
          { uid: 'net.minecraft', version: '1.20.1' },
          { uid: 'net.fabricmc.fabric-loader', version: LOADER },
        ],
      },
    }),
  },
  {
    title: 'Modrinth',
    root: '.config/com.modrinth.theseus',
    game: 'profiles/island',
    settings: (name: string) => ({
      'profiles/island/profile.json': { metadata: { name, game_version: '1.20.1', loader: 'fabric', loader_version: { id: LOADER } } },
    }),
  },
  {
    title: 'CurseForge',
    root: 'curseforge/minecraft',
    game: 'Instances/island',
    settings: (name: string) => ({
      'Instances/island/minecraftinstance.json': {
        name,
        manifest: { name, minecraft: { version: '1.20.1', modLoaders: [{ id: `fabric-${LOADER}`, primary: true }] } },
      },
    }),
  },
]

/** Clicks until the game is installed, as the button ignores clicks while it still checks the game. */
async function install(page: Page) {
  // The selector matches the button only while it is idle, so neither the click nor the wait can
  // act on a busy button.
  const button = '#launch-button[aria-busy=false]'
  for (let tries = 0; tries < 5; tries++) {
    await page.locator(`${button} ::-p-text(Install)`).click()
    // Each try waits up to 15 seconds for the button to offer the launch. A timeout becomes
    // undefined instead of an error, which leads to the next click. After five tries the function
    // just returns, and the caller's own wait for the Launch button decides.
    const isReady = await page.waitForSelector(`${button} ::-p-text(Launch)`, { timeout: 15_000 }).catch(() => undefined)
    if (isReady) return
  }
}

journey('games come over from every other launcher with their mods and worlds, and can be played', async ({ home, display, start }) => {
  const world = await World.start()
  try {
    // Each round waits for a ready process and then kills it, so the games have to keep running on
    // their own.
    const { manifests } = await serveMinecraft(world, ['ready', 'hang'])
    await serveModLoaders(world)
    const write = (path: string, content: string | Buffer | object) => {
      mkdirSync(dirname(path), { recursive: true })
      // Buffers need the check too, since JSON.stringify would turn the bytes of the mod into a
      // text that describes them.
      writeFileSync(path, typeof content === 'string' || Buffer.isBuffer(content) ? content : JSON.stringify(content))
    }
    const mod = await createFabricMod('bees')
    for (const { title, root, game, settings } of LAUNCHERS) {
      // All keys are paths relative to the root of the launcher. An empty level.dat is enough, as
      // the test only looks at whether the file arrives.
      const files = { ...settings(title, home.path(root)), [`${game}/mods/bees.jar`]: mod, [`${game}/saves/World/level.dat`]: '' }
      for (const [name, content] of Object.entries(files)) write(home.path(root, name), content)
    }
    // The version with Fabric inherits from 1.20.1, so the description of that version has to be
    // on disk beside it.
    write(home.path('.minecraft/versions/1.20.1/1.20.1.json'), manifests[0]!)
    const loader = { name: `net.fabricmc:fabric-loader:${LOADER}`, url: 'https://maven.fabricmc.net/' }
    const version = { id: VERSION, inheritsFrom: '1.20.1', mainClass: 'net.fabricmc.loader.impl.launch.knot.KnotClient', libraries: [loader] }
    write(home.path(`.minecraft/versions/${VERSION}/${VERSION}.json`), version)

    // The test finds buttons and notes by their English texts, which makes the locale a
    // precondition.
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const launcher = await start({ world })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    // The game Minecraft exists from the start and is left out, so that the count and the index
    // below refer to imported games only.
    const getGames = async () =>
      (await launcher.call('InstanceService', 'getSharedInstancesState')).instances.filter(({ name }: { name: string }) => name !== 'Minecraft')
    const getProcesses = () => launcher.call('LaunchService', 'getGameProcesses')

    for (const [index, { title, root }] of LAUNCHERS.entries()) {
      await click(page, 'button', 'Create Game')
      await click(page, 'button', 'Import from other launcher')
      // The first launcher goes through the real system dialog, which has to open at the right
      // folder by itself. For the others the answer is set before the click that opens the dialog.
      if (index > 0) await answerFileDialogs(page, home.path(root))
      await page.locator(`.v-dialog .v-list-item ::-p-text(${title})`).click()
      if (index === 0) {
        // The dialog opens with the default folder of the launcher.
        await closeSystemDialog(display, 'Import from other launcher', 'alt+o')
        // These two games of the other launcher share a folder, so the dialog shows a note until both are selected.
        const note = '.v-dialog .v-alert ::-p-text("Castle")'
        await page.waitForSelector(note)
        for (const name of ['Castle', 'Tower']) await page.locator(`.v-dialog .v-list-item ::-p-text(${name})`).click()
        await page.waitForSelector(note, { hidden: true })
      }
      await click(page, 'button', 'Create')
      await page.locator(`.v-snackbar ::-p-text(${title})`).wait()
      // The new game has to be the last in the list: after the second import there are two games,
      // and index 1 is the one to check.
      await expect.poll(getGames).toHaveLength(index + 1)
      const { name, path, runtime } = (await getGames())[index]
      expect([name, runtime]).toEqual([title, expect.objectContaining({ minecraft: '1.20.1', fabricLoader: LOADER })])
      // The third file must not come over. Only the first launcher has such a file, so the check
      // has its real weight in that round.
      const files = ['mods/bees.jar', 'saves/World/level.dat', 'launcher_accounts.json'].map((file) => existsSync(join(path, file)))
      expect(files, title).toEqual([true, true, false])

      await page.locator(`nav [aria-label="${title}"]`).click()
      await page.waitForSelector(`nav [aria-label="${title}"][aria-current]`)
      // The import from the first launcher includes the game's version without its libraries, which then have to be installed.
      if (index === 0) await install(page)
      await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').click()
      // The pattern is a list with one entry, so a process left over from an earlier round would
      // make it fail.
      await expect.poll(getProcesses).toMatchObject([{ ready: true, options: { gameDirectory: path } }])
      await launcher.call('LaunchService', 'kill', (await getProcesses())[0].pid)
      // The kill may take a moment to show in the list. Without this wait, the next round could
      // still see the old process.
      await expect.poll(getProcesses).toEqual([])
    }

    // If a name is taken, the game gets another one, which is shown before the import. The notification opens the new game.
    await click(page, 'button', 'Create Game')
    await click(page, 'button', 'Import from other launcher')
    await page.locator('.v-dialog .v-list-item ::-p-text(CurseForge)').click()
    // CurseForge was imported in the last round of the loop, so its name is taken, and the dialog
    // has to offer the name with "-1" before anything is created.
    await page.locator('.v-dialog .v-list-item ::-p-text(CurseForge-1)').wait()
    await page.mouse.click(5, 300)
    await click(page, 'button', 'Create')
    await page.locator('.v-snackbar ::-p-text(CurseForge-1)').wait()
    await click(page, 'button', 'Details')
    await page.waitForSelector('nav [aria-label="CurseForge-1"][aria-current]')
  } finally {
    await world.close()
  }
})
