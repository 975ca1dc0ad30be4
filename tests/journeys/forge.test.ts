import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { choose, click } from '../driver/versionPickers.ts'
import { readGameReport } from '../world/game/buildGame.ts'
import { serveForge } from '../world/loaders/forge.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

const PATCHED = 'net/minecraft/client/1.20.1-20230612.114412-47.2.0/client-1.20.1-20230612.114412-47.2.0-patched.jar'

const getButton = (page: Page, text: string) => page.locator(`#launch-button[aria-busy=false] ::-p-text(${text})`)
const select = (page: Page, name: string) => page.locator(`nav [aria-label="${name}"]`).click()

journey('an install of Forge that was killed is ended with one click, and so is the loss of what it made', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveForge(world, await serveMinecraft(world, ['ready', 'hang']))
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang', globalShowLog: true })
    const steps = home.path('steps')
    await mkdir(steps)
    await writeFile(join(steps, 'hold-patch'), '')
    const env = { STANDIN_STEPS: steps }
    const readSteps = () => readFile(join(steps, 'steps.txt'), 'utf8').catch(() => '')

    const first = await start({ world, env })
    const firstPage = await first.page()
    await click(firstPage, 'button', 'Create Game')
    await choose(firstPage, 'Minecraft', '1.20.1')
    await choose(firstPage, 'Forge')
    await first.fill('Name', 'Forged')
    await firstPage.keyboard.press('Enter')
    await expect.poll(readSteps).toContain('patch')
    await first.kill()
    await rm(join(steps, 'hold-patch'))

    const second = await start({ world, env })
    const page = await second.page()
    await second.see('Bad Installation')
    await getButton(page, 'Install').click()
    await getButton(page, 'Launch').wait()
    // What was done before is not done again.
    expect((await readSteps()).match(/split/g)).toHaveLength(1)

    await rm(join(home.games, 'libraries', PATCHED))
    await select(page, 'Minecraft')
    await getButton(page, 'Launch').wait()
    await select(page, 'Forged')
    await getButton(page, 'Install').click()
    await getButton(page, 'Launch').click()
    const log = await second.page(/logger\.html/)
    await log.locator('::-p-text(Reloading ResourceManager)').wait()
    expect(readGameReport(await log.$eval('body', (body) => body.innerText)).brand).toBe('Made by an installer')
  } finally {
    await world.close()
  }
})
