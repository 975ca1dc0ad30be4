import { mkdir, readFile, rm, truncate, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { choose, click } from '../driver/versionPickers.ts'
import { readGameReport } from '../world/game/buildGame.ts'
import { serveForge } from '../world/loaders/forge.ts'
import { serveOptifine } from '../world/loaders/optifine.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

/** A file that Forge loads at each start, and that is in no list of libraries. */
const RENAMED = 'libraries/net/minecraft/client/1.20.1-20230612.114412/client-1.20.1-20230612.114412-srg.jar'

/**
 * The button must not be busy, so waiting for a text here also waits for the end of the work
 * before it.
 */
const getButton = (page: Page, text: string) => page.locator(`#launch-button[aria-busy=false] ::-p-text(${text})`)
const select = (page: Page, name: string) => page.locator(`nav [aria-label="${name}"]`).click()

journey('an install of Forge with OptiFine that was killed is ended with one click, and so is the loss of what it made', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveForge(world, await serveMinecraft(world, ['ready', 'hang']))
    await serveOptifine(world)
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang', globalShowLog: true })
    const steps = home.path('steps')
    await mkdir(steps)
    // While this file exists, the installer stops at the rename step. It must be there before the
    // installation starts.
    await writeFile(join(steps, 'hold-rename'), '')
    const env = { STANDIN_STEPS: steps }
    // Before the first step there is no file yet. An empty text lets the poll go on instead of
    // failing.
    const readSteps = () => readFile(join(steps, 'steps.txt'), 'utf8').catch(() => '')

    const first = await start({ world, env })
    const firstPage = await first.page()
    await click(firstPage, 'button', 'Create Game')
    await choose(firstPage, 'Minecraft', '1.20.1')
    await choose(firstPage, 'Forge')
    await choose(firstPage, 'Optifine')
    await first.fill('Name', 'Forged')
    await firstPage.keyboard.press('Enter')
    // At this point the split step is done and the rename step has begun but cannot finish, so the
    // kill always hits the same place.
    await expect.poll(readSteps).toContain('rename')
    await first.kill()
    // Without this the resumed installation would be held at the same step again.
    await rm(join(steps, 'hold-rename'))

    const second = await start({ world, env })
    const page = await second.page()
    // The browser may not have saved the selected game before the launcher was killed.
    await select(page, 'Forged')
    await getButton(page, 'Install').click()
    await getButton(page, 'Launch').wait()
    // The resumed installation does not repeat finished steps.
    expect((await readSteps()).match(/split/g)).toHaveLength(1)

    const renamed = join(home.games, RENAMED)
    // The file is first missing and then cut to 1000 bytes. The second case shows that it is not
    // enough for the file to exist.
    for (const damage of [() => rm(renamed), () => truncate(renamed, 1000)]) {
      await damage()
      // Going to another game and back makes the launcher look at the files again. The plain game
      // shows "Install" as well, and waiting for that shows that the switch has happened.
      await select(page, 'Minecraft')
      await getButton(page, 'Install').wait()
      await select(page, 'Forged')
      await getButton(page, 'Install').click()
      await getButton(page, 'Launch').wait()
    }
    // Installing and repairing must not count as playing.
    await second.see('Never Played')
    await getButton(page, 'Launch').click()
    const log = await second.page(/logger\.html/)
    await log.locator('::-p-text(Reloading ResourceManager)').wait()
    expect(readGameReport(await log.$eval('body', (body) => body.innerText)).brand).toBe('Made by an installer')
  } finally {
    await world.close()
  }
})
