import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { chooseForRow, listRows, press } from '../driver/rows.ts'
import { createArchive } from '../support/createArchive.ts'
import { isWine } from '../wine/driver.ts'

/** Number of mods in the tested game. Fewer under Wine, as it reads files slowly. */
const COUNT = isWine ? 50 : 300

const createMod = (name: string, depends = {}) =>
  createArchive({ 'fabric.mod.json': { id: name.toLowerCase().replace(' ', '-'), version: '1.0.0', name, depends } })

journey('a player keeps many mods in order, by mouse and by keyboard', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  const opened = home.path('opened')
  await home.chooseBrowser(`echo "$1" >> '${opened}'`)
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const path = await launcher.call('InstanceService', 'createInstance', { name: 'Modded', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.0' } })
  const folder = join(path, 'mods')
  mkdirSync(folder)
  for (let number = 1; number <= COUNT - 3; number++) writeFileSync(join(folder, `mod${number}.jar`), await createMod(`Mod ${number}`))
  for (const name of ['Golden Bees', 'Silent Bees', 'Tall Bees']) {
    writeFileSync(join(folder, `${name.split(' ')[0]}.jar`), await createMod(name, { minecraft: '>=1.20', honey: '*' }))
  }

  // A game with a mod loader opens at the page with its mods.
  await page.locator('nav [aria-label="Modded"]').click()
  await launcher.see(`${COUNT} mods installed`)

  // Clicking the tab of the open page keeps the page. Its URL then gets the id of the selected mod again.
  await page.waitForFunction(() => location.hash.includes('id='))
  const visited = await page.evaluate(() => history.length)
  await page.locator('.tabs ::-p-text(Mods)').click()
  await page.waitForFunction((visited) => history.length > visited && location.hash.includes('id='), {}, visited)

  // Ctrl+F opens the market and its search, Ctrl+D returns to the installed mods.
  await page.keyboard.down('Control')
  for (const key of ['f', 'd'] as const) await page.keyboard.press(key)
  await page.keyboard.up('Control')
  // In a field with a text, Ctrl+A selects the text, not the mods.
  await page.keyboard.type('ants')
  await page.keyboard.down('Control')
  await page.keyboard.press('a')
  await page.keyboard.up('Control')
  await page.keyboard.type('bees')
  const getBees = async () => (await listRows(page)).toSorted()
  await expect.poll(getBees).toEqual(['Golden Bees', 'Silent Bees', 'Tall Bees'])

  await page.keyboard.press('ArrowDown')
  const first = await page.evaluate(() => document.activeElement!.getAttribute('aria-label')!)
  const [name] = first.split(' ')
  await page.keyboard.press('ContextMenu')
  await page.waitForSelector('.v-menu .v-list-item')
  await page.locator(`.v-menu ::-p-text(Disable ${name}.jar)`).wait()
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
  await expect.poll(() => existsSync(join(folder, `${name}.jar.disabled`))).toBe(true)
  await page.waitForSelector(`[aria-label="${first}"].off`)

  // Opening the browser on Windows needs PowerShell, which Wine does not have.
  if (!isWine) {
    await chooseForRow(page, first, 'Look up')
    await expect.poll(() => existsSync(opened) && readFileSync(opened, 'utf8')).toBe(`https://search.mcmod.cn/s?key=${name}+Bees\n`)
  }

  // On macOS, Cmd+A selects all mods.
  await page.keyboard.down('Meta')
  await page.keyboard.press('a')
  await page.keyboard.up('Meta')
  // "Select all" does not select mods that the filter hides.
  const filterDisabled = async () => {
    await press(page, 'Filter')
    await press(page, 'Only show disabled mods')
    await press(page, 'Filter')
  }
  await filterDisabled()
  await expect.poll(() => listRows(page)).toEqual([first])
  await chooseForRow(page, first, `Enable ${name}.jar.disabled`)
  await expect.poll(() => existsSync(join(folder, `${name}.jar`))).toBe(true)
  await filterDisabled()
  await chooseForRow(page, 'Tall Bees', 'Group up')
  const group = await page.waitForSelector('[aria-expanded][aria-label*="Tall.jar"]')
  await group!.click({ button: 'right' })
  await page.locator('.v-menu ::-p-text(Folder Settings)').click()
  await launcher.fill('Name', 'Insects')
  await page.keyboard.press('Enter')
  await page.locator('[aria-expanded=true][aria-label="Insects"]').click()
  await expect.poll(getBees).toEqual([])
  await page.locator('[aria-expanded=false][aria-label="Insects"]').click()

  writeFileSync(home.path('honey.jar'), await createMod('Honey of Bees'))
  await launcher.drop(home.path('honey.jar'))
  await expect.poll(getBees).toContain('Honey of Bees')

  await chooseForRow(page, 'Honey of Bees', 'Delete 3 Mods')
  await launcher.see('You will lose these mods')
  await page.locator('.v-dialog .v-card-actions ::-p-text(Delete)').click()
  await expect.poll(getBees).toEqual(['Honey of Bees'])
  expect(readdirSync(folder)).toHaveLength(COUNT - 2)

  // A new group is at the top, and the list scrolls there with its mods.
  await launcher.fill('Search Mods', 'Mod')
  await page.locator('#left-pane [aria-label^="Mod "]').wait()
  await page.locator('#left-pane').scroll({ scrollTop: 2700 })
  const getPlace = () => page.$eval('#left-pane', ({ scrollTop }) => scrollTop)
  await expect.poll(getPlace).toBe(2700)
  // The list draws its rows after it has scrolled.
  await page.waitForSelector('#left-pane [aria-label="Mod 2"]', { hidden: true })
  const rows = await listRows(page)
  const [one, other] = rows.slice(rows.length / 2)
  await page.locator(`#left-pane [aria-label="${one}"]`).click()
  await page.keyboard.down('Control')
  await page.locator(`#left-pane [aria-label="${other}"]`).click()
  await page.keyboard.up('Control')
  await chooseForRow(page, one!, 'Group up')
  await expect.poll(getPlace).toBe(0)

  // The upper part of the window does not move when the user switches between the game's pages.
  await page.setViewport({ width: 1920, height: 1080 })
  const places = new Set<string>()
  for (const [route, content] of [
    ['mods', '#left-pane'],
    ['base-setting', '#instance-icon'],
    ['home', '.landscape'],
  ] as const) {
    await page.evaluate((route) => void (location.hash = `#/${route}`), route)
    await page.waitForSelector(content)
    places.add(
      await page.$eval('#user-avatar', (element) => {
        const { left, top } = element.getBoundingClientRect()
        return `${Math.round(left)}, ${Math.round(top)}`
      }),
    )
  }
  expect([...places]).toHaveLength(1)
})
